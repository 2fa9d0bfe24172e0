/** A script as the argument of -EncodedCommand, which no shell can misread. */
export const encodeScript = (script: string): string => Buffer.from(script, 'utf16le').toString('base64');

/** A text as a PowerShell string in which nothing is special. The typographic quotes count as single quotes there. */
export const quoted = (text: string): string => `'${text.replace(/['\u2018-\u201b]/g, '$&$&')}'`;
