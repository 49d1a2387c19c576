import { ensureBuilt, ensurePackages } from "./prepare.mjs";

ensurePackages();
ensureBuilt();
await import("../dist/host/main.js");
