import { expect, it } from "vitest";
import type { DockedWebviewElement } from "#platform/docked-webview/docked-webview-element.ts";
import { awaitWebContentsId } from "./await-page.ts";

it("waits for no page that has crashed", async () => {
  const getWebContentsId = () => {
    throw new Error("This page has crashed.");
  };
  const begun = Date.now();
  expect(await awaitWebContentsId({ getWebContentsId, endReason: "This page has crashed." } as Partial<DockedWebviewElement> as DockedWebviewElement)).toBe(0);
  expect(Date.now() - begun).toBeLessThan(1000);
});
