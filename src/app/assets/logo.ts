export { default as LOGO_URL } from './logo.svg';
