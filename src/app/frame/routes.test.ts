import { describe, expect, test, vi } from 'vitest';
import { appRoutes, followMainNavigation, mergeDesktopRoutes } from './routes';

describe('the route table', () => {
  const paths = (routes: { path: string }[]) => routes.map(({ path }) => path);

  test('ends with the desktop pages, once', () => {
    expect(mergeDesktopRoutes()).toBe(appRoutes);
    expect(appRoutes).toHaveLength(20);
    expect(paths(appRoutes).slice(15)).toEqual([
      '/camera-sharing/',
      '/ip-camera/add/',
      '/ip-camera/:id/edit/',
      '/diagnostics/',
      '/diagnostics/logs/',
    ]);
  });

  test('takes new pages before the one that catches all the rest', () => {
    const table = mergeDesktopRoutes(
      [{ path: '/a' }, { path: '(.*)' }],
      [{ path: '/b' }, { path: '/a' }, { path: '/c' }],
    );
    expect(paths(table)).toEqual(['/a', '/b', '/c', '(.*)']);
  });
});

test.each([
  ['/camera-sharing/', ['/camera-sharing/']],
  ['camera-sharing', []],
  [7, []],
  [undefined, []],
])('the tray asks for %j', (route, shown) => {
  const go = vi.fn();
  const onNavigate = (listener: (message: { route: string }) => void) => {
    listener({ route: route as string });
    return () => {};
  };
  followMainNavigation({ onNavigate }, go);
  expect(go.mock.calls.flat()).toEqual(shown);
});
