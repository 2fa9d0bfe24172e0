import type { PageName } from '../kit/navigation';

/** What the navbar shows over a page. */
export interface PageTitle {
  /** In English, for a language whose catalogue lacks the key. */
  title: string;
  titleKey?: string;
  showBackLink: boolean;
  showProfileIcon: boolean;
}

const main = (title: string, titleKey: string): PageTitle => ({
  title,
  titleKey,
  showBackLink: false,
  showProfileIcon: true,
});
const inner = (title: string, titleKey: string): PageTitle => ({
  title,
  titleKey,
  showBackLink: true,
  showProfileIcon: false,
});

export const pageTitles: Record<PageName, PageTitle> = {
  login: { title: 'Login', titleKey: 'nav.login', showBackLink: false, showProfileIcon: false },
  register: inner('Register', 'nav.register'),
  cameras: main('Cameras', 'nav.cameras'),
  monitor: main('Monitor', 'nav.monitor'),
  'camera-sharing': main('Camera sharing', 'desktop.cameraSharing'),
  'ip-camera-add': inner('Add Wi-Fi camera', 'ipCamera.addTitle'),
  'ip-camera-edit': inner('Edit Wi-Fi camera', 'ipCamera.editTitle'),
  diagnostics: main('Diagnostics', 'desktop.diagnostics'),
  'desktop-logs': inner('Logs', 'desktopLogs.title'),
  invite: inner('Account Invitation', 'nav.invite'),
  'invite-user': inner('Invite User', 'nav.inviteUser'),
  legal: inner('Legal', 'nav.legal'),
  profile: inner('Profile', 'nav.profile'),
  'bug-report': inner('Report a Bug', 'nav.bugReport'),
  settings: inner('Settings', 'nav.settings'),
  'settings-language': inner('Language', 'settings.language'),
  'settings-privacy-security': inner('Privacy & Security', 'settings.privacySecurity'),
  'settings-monitor-alerting': inner('Monitor & Alerting', 'settings.monitorAlerting'),
  'delete-account': inner('Delete Account', 'nav.deleteAccount'),
};
