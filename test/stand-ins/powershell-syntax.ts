// For tests: reads PowerShell with a real grammar, since there is no PowerShell on most computers that run them.
import { createRequire } from 'node:module';
import { Language, Parser } from '@vscode/tree-sitter-wasm';

const grammar = createRequire(import.meta.url).resolve('@vscode/tree-sitter-wasm/wasm/tree-sitter-powershell.wasm');

let parser: Promise<Parser> | undefined;
async function loadParser(): Promise<Parser> {
  await Parser.init();
  return new Parser().setLanguage(await Language.load(grammar));
}

/** The scripts in a command line of powershell.exe, also the one that it would run as administrator. */
export function scriptsIn(args: readonly string[]): string[] {
  const decode = (text: string) => Buffer.from(text, 'base64').toString('utf16le');
  const script = args.at(-1) ?? '';
  if (args.at(-2) === '-EncodedCommand') return [decode(script)];
  const inner = /'-EncodedCommand', '([^']+)'/.exec(script)?.[1];
  return inner ? [script, decode(inner)] : [script];
}

/** Fails for a command line whose scripts PowerShell could not read, or that start a program by its bare name. */
export async function checkSyntax(args: readonly string[]): Promise<void> {
  parser ??= loadParser();
  for (const script of scriptsIn(args)) {
    const tree = (await parser).parse(script);
    if (!tree || tree.rootNode.hasError) throw new Error(`PowerShell could not read this:\n${script}`);
    const words = (type: string) => tree.rootNode.descendantsOfType(type).map((node) => node?.text ?? '');
    const programs = words('command_name').filter((name) => !/^[A-Z][a-z]+-\w+$/.test(name));
    programs.push(...words('generic_token').filter((word) => word.endsWith('.exe')));
    if (programs.length) throw new Error(`Without their full paths: ${programs}`);
  }
}
