import { defineConfig } from "vite";
import { sourcesAt } from "./scripts/sources-at.ts";

/** Bundles the host. Of the packages, only what each start needs comes along: it loads sooner than hundreds of small files. */
export default defineConfig({
  publicDir: false,
  define: sourcesAt(),
  ssr: { noExternal: ["diff", "fflate", "ipaddr.js", "tldts", "tldts-core", "ws", "zod"] },
  build: {
    ssr: true,
    rollupOptions: { input: [
        "host/main.ts", "host/xray/vesk.ts", "host/speech/kokoro-process.ts", "host/speech/whisper-process.ts", "host/voiceprint/voiceprint-process.ts",
        "host/game/game-process.ts", "host/fleet/screen/screen-process.ts",
      ] },
    outDir: "dist/host",
    target: "node20",
    sourcemap: true,
    reportCompressedSize: false,
  },
});
