type Child = Node | string | false | null | undefined;

/** Makes an element with its properties and children; what is no child is left out. */
export function element<Name extends keyof HTMLElementTagNameMap>(
  name: Name,
  properties: Partial<HTMLElementTagNameMap[Name]> = {},
  ...children: Child[]
): HTMLElementTagNameMap[Name] {
  const made = Object.assign(document.createElement(name), properties);
  made.append(...children.filter((child) => child instanceof Node || typeof child === 'string'));
  return made;
}

/** What the user has chosen there, which is no part of the document. */
const choicesIn = (part: Element): string =>
  Array.from(part.querySelectorAll<HTMLInputElement>('input, select'), ({ checked, value }) => [checked, value]).join();

/**
 * Gives the parent these children. One that is as before stays: screen readers would read out its successor, and a menu
 * that is open there would close.
 */
export function renewChildren(parent: Element, children: Element[]): void {
  for (const [index, child] of children.entries()) {
    const old = parent.children[index];
    if (!old) parent.append(child);
    else if (!old.isEqualNode(child) || choicesIn(old) !== choicesIn(child)) old.replaceWith(child);
  }
  while (parent.children.length > children.length) parent.lastElementChild?.remove();
}
