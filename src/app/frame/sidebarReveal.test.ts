import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { SIDEBAR_CONCEAL_DELAY_MS, SIDEBAR_REVEAL_DELAY_MS, SidebarReveal } from './sidebarReveal';

/** Elements that know their children and take the focus, which is all the sidebar asks of them. */
function createPage() {
  const doc = Object.assign(new EventTarget(), { activeElement: null as unknown as Element | null });
  const element = (...children: object[]) => {
    const self = {
      isConnected: true,
      contains: (other: unknown) => other === self || children.includes(other as object),
      querySelector: (selector: string) => (selector === '.item-selected' ? children[0] : null),
      focus() {
        doc.activeElement = self as unknown as Element;
      },
    };
    return self;
  };
  const entry = element();
  const elements = { entry, panel: element(entry), edge: element(), video: element() };
  elements.video.focus();
  return { doc, ...elements };
}

let page: ReturnType<typeof createPage>;
let state: { autoHide: boolean; isWide: boolean };
let sidebar: SidebarReveal;

beforeEach(() => {
  vi.useFakeTimers();
  page = createPage();
  state = { autoHide: true, isWide: true };
  sidebar = new SidebarReveal({
    panel: () => page.panel as unknown as HTMLElement,
    edge: () => page.edge as unknown as HTMLElement,
    autoHide: () => state.autoHide,
    isWide: () => state.isWide,
    rendered: () => Promise.resolve(),
    doc: page.doc as unknown as Document,
  });
  sidebar.listen();
});
afterEach(() => {
  sidebar.dispose();
});

const mouse = { pointerType: 'mouse' };
const touch = { pointerType: 'touch' };
const isShown = () => sidebar.revealed.value;

async function press(key: string): Promise<Event> {
  const event = Object.assign(new Event('keydown', { cancelable: true }), { key });
  page.doc.dispatchEvent(event);
  await vi.advanceTimersByTimeAsync(0);
  return event;
}
const focusTo = (element: unknown) => ({ relatedTarget: element as EventTarget | null });

test('shows itself to a pointer that rests at the edge, and leaves with it', () => {
  sidebar.onEdgeEnter(mouse);
  vi.advanceTimersByTime(SIDEBAR_REVEAL_DELAY_MS - 1);
  sidebar.onEdgeLeave(mouse);
  vi.advanceTimersByTime(1000);
  expect(isShown()).toBe(false);

  sidebar.onEdgeEnter(mouse);
  vi.advanceTimersByTime(SIDEBAR_REVEAL_DELAY_MS);
  expect(isShown()).toBe(true);

  sidebar.onPanelLeave(mouse);
  vi.advanceTimersByTime(SIDEBAR_CONCEAL_DELAY_MS - 1);
  sidebar.onPanelEnter();
  vi.advanceTimersByTime(1000);
  expect(isShown()).toBe(true);

  sidebar.onPanelLeave(mouse);
  vi.advanceTimersByTime(SIDEBAR_CONCEAL_DELAY_MS);
  expect(isShown()).toBe(false);
});

test('a pointer that never reaches the panel does not leave it open', () => {
  sidebar.onEdgeEnter(mouse);
  vi.advanceTimersByTime(SIDEBAR_REVEAL_DELAY_MS);
  sidebar.onEdgeLeave(mouse);
  vi.advanceTimersByTime(SIDEBAR_CONCEAL_DELAY_MS);
  expect(isShown()).toBe(false);
});

test('a finger shows it at once, and keeps it until it touches the page', () => {
  sidebar.onEdgeEnter(touch);
  vi.advanceTimersByTime(1000);
  expect(isShown()).toBe(false);
  sidebar.onEdgePress(touch);
  expect(isShown()).toBe(true);
  sidebar.onPanelLeave(touch);
  vi.advanceTimersByTime(1000);
  expect(isShown()).toBe(true);
  page.doc.dispatchEvent(new Event('pointerdown')); // outside the panel
  expect(isShown()).toBe(false);
});

test('F6 and Escape give the focus back to where it was', async () => {
  expect((await press('Escape')).defaultPrevented).toBe(false);
  expect((await press('F6')).defaultPrevented).toBe(true);
  expect(isShown()).toBe(true);
  expect(page.doc.activeElement).toBe(page.entry);

  expect((await press('Escape')).defaultPrevented).toBe(true);
  expect(isShown()).toBe(false);
  expect(page.doc.activeElement).toBe(page.video);

  await press('F6');
  page.video.isConnected = false; // its tile has gone meanwhile
  await press('F6');
  expect(page.doc.activeElement).toBe(page.edge);
});

test('the edge works as a button for the keyboard, and a click only opens', async () => {
  sidebar.onEdgeClick({ detail: 0 });
  await vi.advanceTimersByTimeAsync(0);
  expect(page.doc.activeElement).toBe(page.entry);
  sidebar.onEdgeClick({ detail: 1 });
  expect(isShown()).toBe(true);
  sidebar.onEdgeClick({ detail: 0 });
  expect(isShown()).toBe(false);
});

test('hides when the focus moves on into the page, but not when it leaves the window', () => {
  sidebar.reveal();
  sidebar.onFocusOut(focusTo(null));
  sidebar.onFocusOut(focusTo(page.entry));
  sidebar.onFocusOut(focusTo(page.edge));
  expect(isShown()).toBe(true);
  sidebar.onFocusOut(focusTo(page.video));
  expect(isShown()).toBe(false);
});

test('keeps the focus when it moves to the other side', async () => {
  await press('F6');
  sidebar.keepFocus();
  page.doc.activeElement = null; // the old panel is gone
  await vi.advanceTimersByTimeAsync(0);
  expect(page.doc.activeElement).toBe(page.entry);
});

test.each([
  ['docked', { autoHide: false }],
  ['in a narrow window', { isWide: false }],
])('does nothing while it is %s', async (_name, change) => {
  Object.assign(state, change);
  await press('F6');
  sidebar.onEdgeEnter(mouse);
  sidebar.onEdgeClick({ detail: 1 });
  vi.advanceTimersByTime(1000);
  expect(isShown()).toBe(false);
});

test('nothing happens later once it no longer hides itself', () => {
  sidebar.onEdgeEnter(mouse);
  sidebar.reset();
  vi.advanceTimersByTime(1000);
  expect(isShown()).toBe(false);
});
