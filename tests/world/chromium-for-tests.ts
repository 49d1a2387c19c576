import { findChromium } from "../../host/browser/find-chromium.ts";

export function chromiumForTests(): string {
  const path = findChromium();
  if (!path) throw new Error("These tests need Chromium or Chrome. Install it, or set DARAVOR_CHROMIUM to its path.");
  return path;
}
