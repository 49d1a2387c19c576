import { chromium, type Browser, type Page } from "@playwright/test";
import { afterAll, beforeAll } from "vitest";
import { findChromium } from "../../host/browser/find-chromium.ts";

/** A page of a plain browser, without the studio around it. */
export let page: Page;

/** Gives the tests of a file one browser. */
export function preparePage(): void {
  let browser: Browser | undefined;
  beforeAll(async () => {
    const executablePath = findChromium();
    if (!executablePath) throw new Error("These tests need Chromium or Chrome. Install it, or set DARAVOR_CHROMIUM to its path.");
    browser = await chromium.launch({ executablePath });
    page = await browser.newPage();
  });
  afterAll(() => browser?.close());
}
