/** Prints rows of texts under each other, the first cells to the left and the others to the right. */
export function printTable(title: string, rows: (string | number)[][]): void {
  const texts = rows.map((row) => row.map(String));
  const widths = (texts[0] ?? []).map((_cell, column) => Math.max(...texts.map((row) => row[column]?.length ?? 0)));
  const lines = texts.map((row) =>
    row.map((cell, column) => (column ? cell.padStart(widths[column] ?? 0) : cell.padEnd(widths[0] ?? 0))).join('  '),
  );
  console.info(['', title, ...lines.map((line) => `  ${line}`)].join('\n'));
}

/** Other programs only ever slow a run down, so the best one says most. */
export const best = (values: number[]): number => Math.min(...values);

export function median(values: number[]): number {
  const sorted = [...values].sort((a, b) => a - b);
  return sorted[Math.floor(sorted.length / 2)] ?? Number.NaN;
}

export const milliseconds = (value: number): string => `${Math.round(value)} ms`;
export const percent = (share: number): string => `${(share * 100).toFixed(1)} %`;
export const kilobytes = (bytes: number): string => `${(bytes / 1000).toFixed(1)} kB`;
export const megabytes = (bytes: number): string => `${(bytes / 1_000_000).toFixed(1)} MB`;
export const ratio = (value: number, reference: number): string => `${(value / reference).toFixed(2)} ×`;
