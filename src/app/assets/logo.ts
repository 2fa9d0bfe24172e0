// Inline, so that it shows in the very frame in which a page with it does.
export { default as LOGO_URL } from './logo.svg?inline';
