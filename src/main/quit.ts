import type { Event } from 'electron';

/** Longest wait for the window, in milliseconds. */
export const SESSION_END_TIMEOUT_MS = 2000;
/** Another program can stop a log-out, and the app then runs on. */
const ALLOWED_FOR_MS = 60_000;

export interface QuitOptions {
  /** Asks the shell to end the app; it then asks `onBeforeQuit`. */
  requestQuit: () => void;
  closeWindow: () => void;
  canAskWindow: () => boolean;
  /** Asks the window to end its streaming sessions. */
  askWindow: () => void;
  sessionEndTimeoutMs?: number;
}

/** Ends the app only when it is meant to end, and gives the window a moment to end its streaming sessions first. */
export class Quit {
  readonly #options: QuitOptions;
  /** The app is meant to end. */
  quitting = false;
  #notYet?: NodeJS.Timeout;
  #endingSessions = false;
  #sessionsEnded = false;
  /** Ends the wait for the window. */
  #sessionsAck?: () => void;

  constructor(options: QuitOptions) {
    this.#options = options;
  }

  /** Lets the next request to quit through, without making one. */
  allowQuit(): void {
    this.quitting = true;
    clearTimeout(this.#notYet);
    this.#notYet = setTimeout(() => {
      this.quitting = false;
    }, ALLOWED_FOR_MS).unref();
  }

  /** Answers every request to quit, whoever makes it. */
  onBeforeQuit(event: Pick<Event, 'preventDefault'>): void {
    const { closeWindow, canAskWindow, requestQuit } = this.#options;
    if (!this.quitting) {
      // Such as Command-Q: the app stays in the tray.
      event.preventDefault();
      closeWindow();
      return;
    }
    if (this.#sessionsEnded || !canAskWindow()) return;
    event.preventDefault();
    if (this.#endingSessions) return;
    this.#endingSessions = true;
    void this.endWindowSessions().then(() => {
      this.#sessionsEnded = true;
      requestQuit();
    });
  }

  /** Settles with the window's answer, or without one when the time is over. */
  endWindowSessions(): Promise<void> {
    const { askWindow, sessionEndTimeoutMs = SESSION_END_TIMEOUT_MS } = this.#options;
    return new Promise((resolve) => {
      const end = () => {
        clearTimeout(timer);
        this.#sessionsAck = undefined;
        resolve();
      };
      const timer = setTimeout(end, sessionEndTimeoutMs);
      this.#sessionsAck = end;
      try {
        askWindow();
      } catch {
        end();
      }
    });
  }

  onSessionsEnded(): void {
    this.#sessionsAck?.();
  }
}
