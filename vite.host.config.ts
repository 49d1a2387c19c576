import { defineConfig } from "vite";

/** Bundles the host; packages stay in node_modules. */
export default defineConfig({
  publicDir: false,
  build: {
    ssr: true,
    rollupOptions: { input: [
        "host/main.ts", "host/xray/vesk.ts", "host/speech/kokoro-process.ts", "host/speech/whisper-process.ts", "host/voiceprint/voiceprint-process.ts",
      ] },
    outDir: "dist/host",
    target: "node20",
    sourcemap: true,
    reportCompressedSize: false,
  },
});
