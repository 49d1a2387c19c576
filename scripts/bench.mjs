import { ensureBuilt, ensureChromium, ensurePackages, runTool } from "./prepare.mjs";

ensurePackages();
ensureChromium();
ensureBuilt();
runTool("@playwright/test", ["test", "--config", "bench"]);
