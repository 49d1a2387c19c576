import type { Plugin } from "vite";

/** Writes a script in letters that all encodings share: other websites read it in their own. */
export function inAnyEncoding(fileName: string): Plugin {
  return {
    name: "in-any-encoding",
    generateBundle: {
      order: "post",
      handler(_options, bundle) {
        const file = bundle[fileName];
        if (file?.type === "chunk") file.code = file.code.replace(/[^\0-\x7f]/g, (letter) => `\\u${letter.charCodeAt(0).toString(16).padStart(4, "0")}`);
      },
    },
  };
}
