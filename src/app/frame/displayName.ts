import type { UserProfile } from '../services/accountApi';
import type { UserClaims } from '../services/tokenVerification';

/** What to call the user: by the profile, else by what the access token says. */
export function displayName(profile: UserProfile | null, claims: UserClaims | null): string {
  const names = [profile?.firstName || claims?.given_name, profile?.lastName || claims?.family_name];
  const fullName = names
    .map((name) => name?.trim())
    .filter(Boolean)
    .join(' ');
  return fullName || claims?.name || claims?.preferred_username || claims?.email || '';
}
