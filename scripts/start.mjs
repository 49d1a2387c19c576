import { ensureBuilt, ensurePackages } from "./prepare.mjs";

await ensurePackages();
await ensureBuilt();
await import("../dist/host/main.js");
