/*
 * Builds the sign-in page as one HTML string, passing the users' emails, the login and the problem
 * through escapeHtml, so that a '<' or a quote in them shows as text and can't break the markup
 * around it.
 */
import { escapeHtml } from '../../src/shared/escape-html';
import type { User } from './family';

/** The page that the system browser shows at a sign-in. It posts 'login', or 'cancel', to its own address. */
export function signInPage(users: User[], login: string, problem = ''): string {
  // These items are markup already and go into the page as they stand, so each email has to be
  // escaped here.
  const known = users.map(({ email }) => `<li><code>${escapeHtml(email)}</code></li>`).join('');
  // A browser sends the name of the pressed button only, so 'cancel' arrives as 'yes' or not at
  // all. Enter in a field presses the first submit button, so “Sign in” has to stay before
  // “Cancel”.
  return `<!doctype html>
<html lang="en">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>Sign in to Dormelo</title>
<style>
body { font: 16px/1.5 system-ui, sans-serif; max-width: 22rem; margin: 10vh auto; padding: 0 1rem; color: #223 }
label, input, button { display: block; width: 100%; box-sizing: border-box; font: inherit }
input { margin: .25rem 0 1rem; padding: .5rem; border: 1px solid #99a; border-radius: .4rem }
button { margin-top: .5rem; padding: .6rem; border: 0; border-radius: .4rem; background: #35c; color: #fff }
button[name=cancel] { background: none; color: #35c }
.problem { color: #b00 }
</style>
</head>
<body>
<h1>Sign in to Dormelo</h1>
<p>This page stands for the real sign-in while the app is being developed. Press “Sign in” to enter as the parent
below. Any password will do, and these people are known:</p>
<ul>${known}</ul>
<p class="problem" role="alert">${escapeHtml(problem)}</p>
<form method="post">
<label>Email <input name="login" value="${escapeHtml(login)}" autocomplete="off"></label>
<label>Password <input name="password" type="password" autocomplete="off"></label>
<button type="submit">Sign in</button>
<button type="submit" name="cancel" value="yes">Cancel</button>
</form>
</body>
</html>`;
}
