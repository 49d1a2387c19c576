/*
 * Measures how quickly a docked page answers clicks and how smoothly it scrolls. Before the
 * studio's scripts run, watchPictures wraps putImageData, so that each picture drawn on a canvas
 * leaves its time and one brightness in window.pictures, and each press leaves its time in
 * window.pressedAt. The measurements then only compare these records. All times come from the
 * page's own clock, so Playwright's delays stay out of them.
 */
import type { Page } from "@playwright/test";
import type { DockedWebviewElement } from "../src/platform/docked-webview/docked-webview-element.ts";
import { composer } from "../tests/flows/chat-screen.ts";
import { test } from "../tests/flows/studio.ts";
import { median, report } from "./figures.ts";

declare global {
  interface Window {
    /** Pictures drawn so far: when, and how bright their left edge is. */
    pictures: { time: number; brightness: number }[];
    /**
     * By the page's performance.now(); 0 until the first press.
     */
    pressedAt: number;
  }
}

test("a docked page at 1280x800", async ({ page, studio }) => {
  await page.setViewportSize({ width: 1280, height: 800 });
  await page.addInitScript(watchPictures);
  await studio.open(page);
  // Pages come from the host, and by then the studio has found it.
  await composer(page).waitFor();
  await page.evaluate(() => {
    const view = document.createElement("docked-webview");
    view.setAttribute("src", "http://speed.test/");
    view.setAttribute("partition", "persist:bench");
    view.setAttribute("style", "position: fixed; inset: 0; z-index: 100");
    document.body.append(view);
  });
  await page.waitForFunction(() => window.pictures.length > 0);
  // Pictures of the loading page should be over before the first press, or they would pass for its
  // effect.
  await page.waitForTimeout(1000);
  await page.mouse.move(640, 400);

  const waits: number[] = [];
  for (let press = 0; press < 40; press += 1) waits.push(await pressAndWait(page));
  report("Click to changed picture", median(waits), "ms", { atMost: 70 });

  report("Pictures while scrolling", await page.evaluate(scrollAndCount), "a second", { atLeast: 30 });
});

async function pressAndWait(page: Page): Promise<number> {
  const before = await page.evaluate(() => window.pictures.at(-1)?.brightness ?? 0);
  await page.mouse.down();
  await page.mouse.up();
  // Polls until a picture newer than the press differs clearly from the old one. Pressed at 1000
  // and drawn at 1040, it gives 40; the difference is above 0, so it also counts as true and ends
  // the wait.
  const changed = await page.waitForFunction((old) => {
    const picture = window.pictures.find(({ time, brightness }) => time > window.pressedAt && Math.abs(brightness - old) > 100);
    return picture && picture.time - window.pressedAt;
  }, before);
  await page.waitForTimeout(60);
  return Number(await changed.jsonValue());
}

/** Scrolls from inside the studio's page: Playwright's wheel gives no more than 25 turns a second. */
async function scrollAndCount(): Promise<number> {
  const view = document.querySelector("docked-webview") as DockedWebviewElement;
  // A turn every 8 ms is up to 125 a second, more than the pictures asked for.
  const scrolling = setInterval(() => view.sendInputEvent({ type: "mouseWheel", x: 640, y: 400, deltaX: 0, deltaY: 20 }), 8);
  const [before, start] = [window.pictures.length, performance.now()];
  await new Promise((resolve) => setTimeout(resolve, 4000));
  clearInterval(scrolling);
  // Divides by the time that really passed: 200 pictures in 4,000 ms are 50 a second.
  return (window.pictures.length - before) / ((performance.now() - start) / 1000);
}

/** Runs in the studio's page before its own scripts. */
function watchPictures(): void {
  window.pictures = [];
  window.pressedAt = 0;
  // Capturing on the window comes before the handlers of the elements, so none of them can hold
  // the press back.
  addEventListener("pointerdown", () => (window.pressedAt = performance.now()), { capture: true });

  const put = CanvasRenderingContext2D.prototype.putImageData as (pixels: ImageData, ...places: number[]) => void;
  CanvasRenderingContext2D.prototype.putImageData = function (pixels: ImageData, ...places: number[]) {
    put.call(this, pixels, ...places);
    // The red byte of the pixel in column 4 of row 4, at four bytes a pixel: with a width of 1280
    // that is index 20,496. A picture too small to have it counts as 0.
    const brightness = pixels.data[4 * (4 * pixels.width + 4)] ?? 0;
    window.pictures.push({ time: performance.now(), brightness });
  };
}
