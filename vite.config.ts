import tailwindcss from "@tailwindcss/vite";
import react from "@vitejs/plugin-react";
import { defineConfig } from "vitest/config";
import { noteFirstLoad } from "./scripts/note-first-load.ts";

export default defineConfig({
  plugins: [react(), tailwindcss(), noteFirstLoad()],
  build: {
    outDir: "dist/page",
    target: "es2023",
    rollupOptions: {
      input: ["index.html", "kit.html"],
      // Inlined, the large lists of some packages would stand in the output several times.
      optimization: { inlineConst: false },
    },
  },
  test: {
    // Files that need a page say so themselves: // @vitest-environment happy-dom
    environment: "node",
    include: ["src/**/*.test.{ts,tsx}", "host/**/*.test.ts"],
    testTimeout: 30_000,
    // Several test files drive browsers of their own, each with a handful of processes.
    maxWorkers: "50%",
  },
});
