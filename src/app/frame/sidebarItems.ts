import type { PageName } from '../kit/navigation';

export type SidebarItem = {
  /** The pages on which it is shown as selected. */
  pages: readonly PageName[];
  icon: string;
  /** Of the window's catalogue. */
  label: string;
} & ({ page: PageName; path: string } | { page: 'how-it-works'; path?: undefined });

const SETTINGS: readonly PageName[] = [
  'settings',
  'settings-language',
  'settings-privacy-security',
  'settings-monitor-alerting',
];

/** The window's main menu. */
export const desktopSidebarItems: readonly SidebarItem[] = [
  { page: 'monitor', pages: ['monitor'], path: '/monitor', icon: 'play_rectangle', label: 'toolbar.monitor' },
  { page: 'cameras', pages: ['cameras'], path: '/cameras', icon: 'camera', label: 'toolbar.cameras' },
  {
    page: 'camera-sharing',
    pages: ['camera-sharing'],
    path: '/camera-sharing/',
    icon: 'antenna_radiowaves_left_right',
    label: 'desktop.cameraSharing',
  },
  { page: 'how-it-works', pages: [], icon: 'question_circle', label: 'profilePanel.howItWorks' },
  { page: 'profile', pages: ['profile'], path: '/profile', icon: 'person', label: 'profilePanel.profile' },
  { page: 'settings', pages: SETTINGS, path: '/settings', icon: 'gear_alt_fill', label: 'profilePanel.settings' },
  { page: 'legal', pages: ['legal'], path: '/legal', icon: 'doc_plaintext', label: 'profilePanel.legal' },
  {
    page: 'diagnostics',
    pages: ['diagnostics', 'desktop-logs', 'bug-report'],
    path: '/diagnostics/',
    icon: 'ant',
    label: 'desktop.diagnostics',
  },
];
