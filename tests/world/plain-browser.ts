import { chromium, type Browser, type Page } from "@playwright/test";
import { afterAll, beforeAll } from "vitest";
import { chromiumForTests } from "./chromium-for-tests.ts";

/** A plain browser, without the studio around it. */
export let browser: Browser;
export let page: Page;

/** Gives the tests of a file one browser with a page. */
export function preparePage(): void {
  beforeAll(async () => {
    browser = await chromium.launch({ executablePath: chromiumForTests() });
    page = await browser.newPage();
  });
  afterAll(() => browser?.close());
}
