import { ensureBuilt, ensureChromium, ensurePackages, run, tool } from "./prepare.mjs";

await ensurePackages();
await ensureChromium();
await ensureBuilt({ forTests: true });
await run(process.execPath, tool("@playwright/test", "test", "--config", "bench"));
