import { fileURLToPath } from "node:url";
import react from "@vitejs/plugin-react";
import { defineConfig } from "vite";

const pathOf = (name: string) => fileURLToPath(new URL(name, import.meta.url));

export default defineConfig({
  plugins: [react()],
  resolve: { alias: { "@": pathOf("./src"), "react-router": pathOf("./vendor/react-router.tsx") } },
  // The packages are a link to another folder, which several shops share.
  cacheDir: ".vite",
  server: { host: "127.0.0.1", fs: { strict: false } },
});
