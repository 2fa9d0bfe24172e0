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
