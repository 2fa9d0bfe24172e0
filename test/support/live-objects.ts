import type { Page } from 'playwright-core';

/**
 * Answers what `read` makes of all objects of that class which a page still holds, also of those that no test could
 * reach. The page's garbage is collected first. `read` runs in the page.
 */
export async function readObjects<Item, Result>(
  page: Page,
  className: string,
  read: (objects: Item[]) => Result,
): Promise<Awaited<Result>> {
  const session = await page.context().newCDPSession(page);
  try {
    const { result: prototype } = await session.send('Runtime.evaluate', { expression: `${className}.prototype` });
    const { objects } = await session.send('Runtime.queryObjects', { prototypeObjectId: prototype.objectId as string });
    const { result, exceptionDetails } = await session.send('Runtime.callFunctionOn', {
      objectId: objects.objectId,
      functionDeclaration: `function () { return (${read})(this); }`,
      awaitPromise: true,
      returnByValue: true,
    });
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
    return result.value;
  } finally {
    await session.detach();
  }
}
