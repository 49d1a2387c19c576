import { findChromium } from "../../host/browser/find-chromium.ts";
import { findProgram } from "../../host/programs/find-program.ts";

export function chromiumForTests(): string {
  const path = findChromium();
  if (!path) throw new Error("These tests need Chromium or Chrome. Install it, or set DARAVOR_CHROMIUM to its path.");
  return path;
}

/** Chromium without windows of its own, where it is installed: it takes a quarter less of the processor, and types into no frame of another site. */
export function lightChromium(): string {
  const light = process.env["DARAVOR_CHROMIUM"] ? null : findProgram(["chromium-headless-shell"], []);
  return light ?? chromiumForTests();
}
