import { resolve } from "node:path";
import type { Plugin } from "vite";

/** Has the built page load its parts with `loadPart`, which needs to know all files of each. */
export function loadPartsPatiently(): Plugin {
  return {
    name: "load-parts-patiently",
    apply: "build",
    enforce: "pre",
    config: () => ({ build: { modulePreload: { resolveDependencies: (file, files) => (files.length > 0 ? files : [file]) } } }),
    transform: {
      // What the build lets each import() go through.
      filter: { id: /^\0vite\/preload-helper\.js$/ },
      handler: () => `export { loadPart as __vitePreload } from ${JSON.stringify(resolve("src/platform/load-part.ts"))};`,
    },
  };
}
