// The servers that this build is for, the same for window and tray host. vite.config.ts writes them in.
declare const __API_BASE__: string;
declare const __IDENTITY_BASE__: string;
declare const __COLLECTOR__: string;

export const apiBase = __API_BASE__;
export const identityBase = __IDENTITY_BASE__;
export const collector = __COLLECTOR__;
