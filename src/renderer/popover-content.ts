// What the popover shows for a state of the relay service, as new elements.
import type { AppInfo } from '../shared/bridge';
import type { Translator } from '../shared/i18n';
import { dateStyle } from '../shared/i18n/date-style';
import type { RelayMethod, RelayStatus } from '../shared/relay-status';
import { STATUS_HEX, type StatusColor } from '../shared/relay-summary';
import { type CameraView, type RunningRelayView, relayView } from '../shared/relay-view';
import { premiumHelp } from '../shared/status-text';
import { element } from './element';

/** What the controls can ask for, with the arguments. */
export interface Actions {
  call: [method: RelayMethod, params?: object];
  signIn: [];
  install: [];
  stopService: [];
  openAtLogin: [enabled: boolean];
  openMain: [];
}
/**
 * The kind settles the types of the arguments: act('call', 'pause', { hours: 4 }) fits, while
 * act('signIn') takes none.
 */
export type Act = <Kind extends keyof Actions>(kind: Kind, ...args: Actions[Kind]) => Promise<void>;

export interface PopoverState {
  status: RelayStatus | null;
  info: Partial<AppInfo>;
}

/** Hours, where 0 lasts until somebody resumes. */
const PAUSE_OPTIONS = [
  { hours: 1, text: 'popover.pauseOneHour' },
  { hours: 4, text: 'popover.pauseFourHours' },
  { hours: 8, text: 'popover.pauseEightHours' },
  { hours: 0, text: 'popover.pauseUntilResume' },
];

/**
 * Builds the whole popover from the state without reading the page. The caller compares the result
 * with the old elements by position and keeps those that look equal, together with their old
 * handlers. A handler may therefore depend only on values that also show in its element, as a
 * camera's id does.
 */
export function popoverContent({ status, info }: PopoverState, { t, locale }: Translator, act: Act): Element[] {
  const view = relayView(status, { os: info.platform, serviceInstalled: info.serviceInstalled, t });

  function body(): Element[] {
    if (!view.running) {
      const install = button('install', t('common.installService'), () => act('install'), 'primary');
      return [note(t('popover.noService')), ...(view.canInstall ? [install] : [])];
    }
    // The check of status also narrows its type, as signedIn needs a status that is not null.
    if (!view.signedIn || !status) {
      const signIn = button('sign-in', t('common.shareThisComputer'), () => act('signIn'), 'primary');
      return [note(t('popover.signedOutText')), signIn];
    }
    return signedIn(view, status);
  }

  function signedIn(
    { cameras, warnings, sleep, paused }: RunningRelayView,
    { state, keepAwake }: RelayStatus,
  ): Element[] {
    // The service as a whole or a single camera can report this; either way one note is shown.
    const needsPremium = [state, ...cameras.map((camera) => camera.state)].includes('premium-required');
    return [
      ...(needsPremium ? [note(premiumHelp(t), 'premium')] : []),
      element(
        'section',
        { id: 'cameras' },
        ...(cameras.length ? cameras.map(cameraRow) : [note(t('popover.noCameras'))]),
      ),
      ...(warnings.length ? [element('section', { id: 'warnings' }, ...warnings.map(warningRow))] : []),
      ...(sleep ? [note(sleep, 'sleep')] : []),
      element(
        'section',
        { id: 'settings' },
        switchRow('sharing', t('popover.sharing'), !paused, (on) => act('call', on ? 'resume' : 'pause')),
        paused ? resumeTime() : pauseMenu(),
        switchRow('keep-awake', t('popover.keepAwake'), keepAwake !== false, (enabled) =>
          act('call', 'setKeepAwake', { enabled }),
        ),
      ),
      button('sign-out', t('common.stopSharingSignOut'), () => act('call', 'signOut'), 'quiet'),
    ];
  }

  function cameraRow(camera: CameraView): Node {
    const disabled = camera.state === 'disabled';
    // Becomes false for a disabled camera or one without viewers, and element leaves false out.
    const watching = !disabled && camera.viewers > 0 && ` · ${t('common.watching', { count: camera.viewers })}`;
    const share = element('input', {
      id: `share-${camera.id}`,
      type: 'checkbox',
      title: t('popover.shareCamera'),
      ariaLabel: camera.name,
      checked: !disabled,
      // The browser has changed the box before this runs, so share.checked is the state that the
      // user wants.
      onchange: () => act('call', 'setCameraEnabled', { camera: camera.id, enabled: share.checked }),
    });
    const row = element(
      'div',
      { className: 'row' },
      dot(cameraColor(camera)),
      element(
        'div',
        { className: 'text' },
        element('div', {}, element('bdi', {}, camera.name)),
        element('small', {}, camera.text, watching),
      ),
      share,
    );
    // statementsOf finds the camera's text by this attribute.
    row.dataset.camera = camera.id;
    return row;
  }

  function resumeTime(): Node | null {
    // A pause without an end has no time to show; element drops the null.
    if (!status?.pausedUntil) return null;
    const time = new Date(status.pausedUntil).toLocaleTimeString(
      ...dateStyle(locale, { hour: '2-digit', minute: '2-digit' }),
    );
    return note(t('popover.resumesAt', { time }));
  }

  function pauseMenu(): Node {
    const menu = element(
      'select',
      {
        id: 'pause-for',
        onchange() {
          // Both the empty value and "0" become 0 here, so the next line tests the text itself.
          // The empty heading does nothing, "0" pauses without a length and "4" sends { hours: 4
          // }.
          const hours = Number(menu.value);
          if (menu.value) void act('call', 'pause', hours ? { hours } : undefined);
        },
        // Else an arrow key would choose the next entry at once, and so pause without a question.
        onkeydown(event) {
          if (!event.key.startsWith('Arrow')) return;
          event.preventDefault();
          menu.showPicker();
        },
      },
      element('option', { value: '' }, t('popover.pauseMenu')),
      ...PAUSE_OPTIONS.map(({ hours, text }) => element('option', { value: String(hours) }, t(text))),
    );
    return labelled(menu, t('popover.pause'));
  }

  const startAtLogin = t(info.platform === 'darwin' ? 'popover.startAtLogin' : 'tray.startAtLogin');
  const openAtLogin = switchRow('open-at-login', startAtLogin, info.openAtLogin === true, (enabled) =>
    act('openAtLogin', enabled),
  );
  // A running service can be stopped even when the info does not report it as installed.
  const removable = info.serviceInstalled || view.running;
  return [
    element(
      'header',
      {},
      dot(view.color),
      element(
        'div',
        { className: 'text' },
        element('strong', { id: 'title' }, view.title),
        view.running && view.user && element('small', {}, element('bdi', {}, view.user)),
      ),
    ),
    ...body(),
    ...(info.loginItem === false ? [] : [element('section', {}, openAtLogin)]),
    element(
      'div',
      { className: 'actions' },
      removable &&
        shortened(
          button('stop-service', t('popover.stopService'), () => act('stopService')),
          t('popover.stopServiceShort'),
        ),
      shortened(
        button('open-main', t('popover.openApp'), () => act('openMain'), 'primary'),
        t('popover.openAppShort'),
      ),
    ),
  ];
}

/**
 * The order of the checks matters: a disabled camera is grey even if it also needs a login, and
 * red is left for enabled ones that do not share.
 */
function cameraColor({ sharing, state, needsLogin }: CameraView): StatusColor {
  if (sharing) return 'green';
  if (state === 'disabled') return 'grey';
  return needsLogin ? 'red' : 'amber';
}

/**
 * Hidden from screen readers, which get the state from the text beside it.
 */
function dot(color: StatusColor): Node {
  const made = element('span', { className: `dot dot-${color}`, ariaHidden: 'true' });
  made.style.backgroundColor = STATUS_HEX[color];
  return made;
}

/**
 * The class does more than style: statementsOf collects notes by it, so a new note is also told to
 * screen readers.
 */
const note = (text: string, id = ''): Element => element('p', { id, className: 'note' }, text);

const warningRow = ({ title, howTo }: { title: string; howTo: string | null }): Node =>
  element('div', { className: 'warning' }, element('strong', {}, `⚠ ${title}`), howTo && element('small', {}, howTo));

/**
 * The promise from act is dropped here, so act has to deal with failures itself.
 */
const button = (id: string, text: string, onclick: () => void, className = ''): HTMLButtonElement =>
  element('button', { id, type: 'button', className, onclick }, text);

/**
 * The control needs an id of its own, or the label would not belong to it. In return a click on
 * the text works the control.
 */
const labelled = (control: HTMLElement, text: string): Node =>
  element('label', { className: 'row', htmlFor: control.id }, element('span', { className: 'text' }, text), control);

/**
 * Passes on the state after the click, read from the box when it changes.
 */
function switchRow(id: string, text: string, checked: boolean, change: (checked: boolean) => void): Node {
  const box = element('input', { id, type: 'checkbox', checked, onchange: () => change(box.checked) });
  return labelled(box, text);
}

/** Keeps a shorter text for a language in which the whole one does not fit. */
function shortened(long: HTMLButtonElement, text: string): Node {
  // Sets the attribute data-short, by which shortenOverflowingButtons finds the button.
  long.dataset.short = text;
  return long;
}

/** What it tells of the relay service and the cameras, line by line. */
export const statementsOf = (root: ParentNode): string[] =>
  Array.from(
    root.querySelectorAll<HTMLElement>('#title, [data-camera] .text, .warning, .note'),
    // biome-ignore lint/performance/useDomNodeTextContent: it keeps a camera's name and its state apart
    (line) => line.innerText,
  );

/**
 * Needs the elements in the page and laid out, since it compares real widths: text 150 wide in a
 * button of 120 is shortened, text of 120 stays. A width of 0 means that there is no layout to
 * judge, so the button is left for a later call. A shortened button differs from a newly built
 * one, so the next redraw brings the long text back and it is measured again.
 */
export function shortenOverflowingButtons(root: ParentNode): void {
  for (const long of root.querySelectorAll<HTMLButtonElement>('button[data-short]')) {
    if (long.clientWidth === 0 || long.scrollWidth <= long.clientWidth) continue;
    // Has to come before the text is replaced, as it keeps the long wording for the tooltip.
    long.title = long.textContent;
    long.textContent = long.dataset.short ?? '';
    // Takes the button out of the selection, or another call could put the short text into the
    // title.
    delete long.dataset.short;
  }
}
