/** Libraries that a program imports, or that lie beside it, and what they tell about how it was made. */
const signs: readonly [framework: string, library: RegExp][] = [
  ["Chromium", /^chrome_100_percent\.pak$/],
  ["Chromium Embedded Framework", /^libcef\./],
  ["WebView2", /^webview2loader\.dll$/],
  ["WebKitGTK", /^libwebkit2?gtk/],
  [".NET", /^(?:mscoree|coreclr|hostfxr)\.dll$|^libcoreclr\.so/],
  ["Qt", /^(?:lib)?qt\d?(?:core|widgets|gui)/],
  ["GTK", /^libgtk-/],
  ["wxWidgets", /^(?:lib)?wx(?:base|msw|_gtk)/],
  ["MFC", /^mfc\d+u?\.dll$/],
  ["Flutter", /^(?:lib)?flutter_(?:windows|linux)/],
  ["Unity", /^(?:lib)?unityplayer\./],
  ["Java", /^(?:lib)?jvm\./],
  ["Python", /^(?:lib)?python\d/],
  ["SDL", /^(?:lib)?sdl\d/],
  ["SQLite", /^(?:lib)?sqlite3/],
];

export function findFrameworkHints(libraries: readonly string[], isManaged: boolean): string[] {
  const names = libraries.map((name) => name.toLowerCase());
  const found = signs.filter(([, library]) => names.some((name) => library.test(name))).map(([framework]) => framework);
  return [...new Set([...(isManaged ? [".NET"] : []), ...found])];
}
