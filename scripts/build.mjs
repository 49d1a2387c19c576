import { build, ensurePackages } from "./prepare.mjs";

await ensurePackages();
await build({ forTests: process.argv.includes("--for-tests") });
