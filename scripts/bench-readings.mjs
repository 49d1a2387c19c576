// How well a quick model reads the owner's messages: node scripts/bench-readings.mjs [--questions | answers.jsonl]
import { ensurePackages, root } from "./prepare.mjs";

await ensurePackages();
const [{ builtinEnvironments }, { runnerImport }] = await Promise.all([import("vitest/runtime"), import("vite")]);
// The studio asks models from within a page, and its host lets it ask any.
await builtinEnvironments["happy-dom"].setup(globalThis, { happyDOM: { settings: { fetch: { disableSameOriginPolicy: true } } } });
await runnerImport("./bench/readings.ts", { root, configFile: false, logLevel: "error" });
