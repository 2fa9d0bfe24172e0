import Accordion from 'framework7/components/accordion';
import Actions from 'framework7/components/actions';
import Checkbox from 'framework7/components/checkbox';
import Dialog from 'framework7/components/dialog';
import Fab from 'framework7/components/fab';
import Form from 'framework7/components/form';
import Grid from 'framework7/components/grid';
import InfiniteScroll from 'framework7/components/infinite-scroll';
import Input from 'framework7/components/input';
import LoginScreen from 'framework7/components/login-screen';
import Panel from 'framework7/components/panel';
import Popover from 'framework7/components/popover';
import Popup from 'framework7/components/popup';
import Preloader from 'framework7/components/preloader';
import Progressbar from 'framework7/components/progressbar';
import PullToRefresh from 'framework7/components/pull-to-refresh';
import Radio from 'framework7/components/radio';
import Range from 'framework7/components/range';
import Sheet from 'framework7/components/sheet';
import Sortable from 'framework7/components/sortable';
import Stepper from 'framework7/components/stepper';
import Swipeout from 'framework7/components/swipeout';
import Tabs from 'framework7/components/tabs';
import Toast from 'framework7/components/toast';
import Toggle from 'framework7/components/toggle';
import Tooltip from 'framework7/components/tooltip';
import Framework7 from 'framework7/lite';
import type { Framework7Plugin } from 'framework7/types';
import Framework7Vue, { f7Button, f7Icon } from 'framework7-vue';
import { cloneVNode, type VNode } from 'vue';

interface Modal {
  emit(event: string): void;
}

interface Drawn {
  render(props: { disabled?: boolean }, ...more: unknown[]): VNode;
}

/** Adds what the kit's component leaves out to the element that it draws. */
function complete(component: unknown, attributes: (props: { disabled?: boolean }) => Record<string, unknown>): void {
  const drawn = component as Drawn;
  const { render } = drawn;
  drawn.render = (props, ...more) => cloneVNode(render(props, ...more), attributes(props));
}
// An icon is the text of its name in a font of pictures. Screen readers would read it out.
complete(f7Icon, () => ({ 'aria-hidden': 'true' }));
complete(f7Button, ({ disabled }) => ({ disabled: disabled || undefined }));

// At each start the kit would work out the palettes of fifteen colours, which takes longer than all the rest. Those
// that the window uses stand in app.css.
const ownPalettes = {
  name: 'ownPalettes',
  create(this: { setColors(): void }) {
    this.setColors = () => {};
  },
} as unknown as Framework7Plugin;

// What can be swiped away waits for an event of its end that the kit never sends, and would stay in memory with all
// that is in it, each time its page is left.
const endedModals = {
  name: 'endedModals',
  on: {
    sheetBeforeDestroy: (sheet: Modal) => sheet.emit('local::sheetDestroy'),
    popupBeforeDestroy: (popup: Modal) => popup.emit('local::popupDestroy'),
  },
} as unknown as Framework7Plugin;

// Only what the window uses: the whole kit is 474 kB more.
Framework7.use([
  Accordion,
  Actions,
  Checkbox,
  Dialog,
  Fab,
  Form,
  Grid,
  InfiniteScroll,
  Input,
  LoginScreen,
  Panel,
  Popover,
  Popup,
  Preloader,
  Progressbar,
  PullToRefresh,
  Radio,
  Range,
  Sheet,
  Sortable,
  Stepper,
  Swipeout,
  Tabs,
  Toast,
  Toggle,
  Tooltip,
  Framework7Vue,
  ownPalettes,
  endedModals,
]);
