import type { CommandLine } from 'electron';

/** Chromium does not start as root without it, and it gives nothing away. */
const HARMLESS = 'no-sandbox';

/**
 * Any program can start the installed app with Chromium's switches, and so read its tokens or film in its name. Many can
 * do that, and each version brings others, so none is left. To be called before the app sets its own.
 */
export function dropSwitches(commandLine: Pick<CommandLine, 'removeSwitch'>, args = process.argv): void {
  for (const arg of args) {
    // Windows also takes "/Name=value", and spaces around it.
    const [name] = /[a-z0-9][\w-]*/.exec(arg.toLowerCase()) ?? [];
    if (name && name !== HARMLESS) commandLine.removeSwitch(name);
  }
  delete process.env.SSLKEYLOGFILE; // does what a switch does
}
