/**
 * A text that the window shares with the tray, when it is not drawn again. They all come with their first use, since
 * most starts do without.
 */
export async function translateDesktopOnce(key: string): Promise<string> {
  const { dictionaryLoaded, translateDesktop } = await import('./translateDesktop');
  await dictionaryLoaded();
  return translateDesktop(key);
}
