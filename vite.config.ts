import tailwindcss from "@tailwindcss/vite";
import react from "@vitejs/plugin-react";
import { defineConfig } from "vitest/config";
import { loadPartsPatiently } from "./scripts/load-parts-patiently.ts";
import { noteFirstLoad } from "./scripts/note-first-load.ts";

export default defineConfig({
  plugins: [react(), tailwindcss(), loadPartsPatiently(), noteFirstLoad()],
  resolve: {
    // Without it, the parts for graphics cards would come along: 21 MB that nothing of ours uses.
    alias: [{ find: /^onnxruntime-web$/, replacement: "onnxruntime-web/wasm" }],
  },
  worker: { format: "es" },
  // Found only when a worker starts, they would make the page load anew.
  optimizeDeps: { include: ["@huggingface/transformers", "kokoro-js"] },
  build: {
    outDir: "dist/page",
    target: "es2023",
    // What opening the studio may load is checked by scripts/check-first-load.mjs; the rest loads with its screen.
    chunkSizeWarningLimit: 10_000,
    rollupOptions: {
      input: ["index.html", "kit.html"],
      // Inlined, the large lists of some packages would stand in the output several times.
      optimization: { inlineConst: false },
      // What opening the studio loads comes as one file. Cut up by who else uses which module, it would be hundreds of
      // small ones, and larger by a tenth. The two pages themselves stay apart: each would start the other.
      output: {
        codeSplitting: {
          groups: [{
            name: "studio",
            tags: ["$initial"],
            test: /\/(?:node_modules|src)\/(?!app\/main\.tsx|ui\/kit\/page\/)/,
          }],
        },
      },
    },
  },
  test: {
    // Files that need a page say so themselves: // @vitest-environment happy-dom
    environment: "node",
    testTimeout: 30_000,
    hookTimeout: 30_000,
    setupFiles: "tests/patience.ts",
    projects: [
      {
        extends: true,
        test: {
          name: "quick",
          include: ["src/**/*.test.{ts,tsx}", "host/**/*.test.ts"],
          exclude: ["host/**/*.browser.test.ts"],
          sequence: { groupOrder: 0 },
        },
      },
      {
        // Each drives browsers of its own, with a handful of processes, which need the machine to themselves.
        extends: true,
        test: { name: "browser", include: ["host/**/*.browser.test.ts"], maxWorkers: 3, sequence: { groupOrder: 1 } },
      },
    ],
  },
});
