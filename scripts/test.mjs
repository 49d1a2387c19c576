import { build, ensureChromium, ensurePackages, run, runTool } from "./prepare.mjs";

ensurePackages();
ensureChromium();

const steps = [
  ["Types", () => runTool("typescript", ["--build"])],
  ["Lint", () => runTool("oxlint", ["-c", "oxlint.config.mjs", "--deny-warnings"])],
  ["Unit tests", () => runTool("vitest", ["run"])],
  ["Build", build],
  ["First load", () => run(process.execPath, ["scripts/check-first-load.mjs"])],
  ["Flows in the browser", () => runTool("@playwright/test", ["test"])],
];

for (const [name, step] of steps) {
  const start = performance.now();
  console.log(`\n── ${name}`);
  step();
  console.log(`── ${name}: ${((performance.now() - start) / 1000).toFixed(1)} s`);
}
