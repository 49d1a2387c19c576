import { findChromium } from "../../host/browser/find-chromium.ts";
import { findProgram } from "../../host/programs/find-program.ts";

/** Where it is installed, the Chromium that has no windows of its own: tests take a quarter less of the processor with it. */
export function chromiumForTests(): string {
  const withoutWindows = process.env["DARAVOR_CHROMIUM"] ? null : findProgram(["chromium-headless-shell"], []);
  const path = withoutWindows ?? findChromium();
  if (!path) throw new Error("These tests need Chromium or Chrome. Install it, or set DARAVOR_CHROMIUM to its path.");
  return path;
}
