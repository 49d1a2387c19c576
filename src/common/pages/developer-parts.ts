/** What development servers add to an app's pages, for whoever makes it: bars, menus and messages of their own. */
export const developerParts = [
  "astro-dev-toolbar", "nextjs-portal", "vite-error-overlay", "vite-plugin-checker-error-overlay", "nuxt-devtools-frame", "#nuxt-devtools-container",
  "#__vue-inspector-container__", "vue-devtools", ".tsqd-parent-container", "#webpack-dev-server-client-overlay", "#react-refresh-overlay",
].join(", ");
