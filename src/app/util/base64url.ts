export const toBase64Url = (bytes: Uint8Array): string =>
  btoa(String.fromCharCode(...bytes))
    .replaceAll('+', '-')
    .replaceAll('/', '_')
    .replace(/=+$/, '');

export const randomBase64Url = (size: number): string => toBase64Url(crypto.getRandomValues(new Uint8Array(size)));
