/**
 * Where other programs find what the Store package keeps in the user's local app data: Windows puts it into a folder of
 * the package, which looks like the usual one to the package alone.
 */
export function pathOutsidePackage(path: string, resources: string): string {
  // The program's folder is called name_version_processor__publisher there, and otherwise elsewhere.
  const [, name, publisher] = /\\WindowsApps\\([^\\_]+)_[^\\]*_([^\\_]+)\\/i.exec(resources) ?? [];
  if (!name) return path;
  const own = ['', 'Packages', `${name}_${publisher}`, 'LocalCache', 'Local'].join('\\');
  return path.replace(/(?<=\\AppData\\Local)(?=\\)/i, () => own);
}
