/*
 * Judges the stage by the pixels of its canvas, as a picture has no text to look for. The tests
 * cover three machines: one without a graphics card, one whose card is lost and comes back, and
 * one without WebGL. Whatever changes the page's settings or its `getContext` is an init script
 * and is added before the studio opens, because a canvas that has its context already wouldn't
 * notice the change.
 */
import { startVoiceServices } from "../world/speech/voice-services.ts";
import { send } from "./chat-screen.ts";
import { expect, test } from "./studio-with-model.ts";

test.use({ contextOptions: { reducedMotion: "no-preference" } });

test("the assistant's nebula stands still without a graphics card, and gathers while it speaks", async ({ page, studio, model }) => {
  const services = await startVoiceServices();
  await page.addInitScript(({ address, apiKey }) => {
    // There is no fallback here: the settings that the `model` fixture stores must be there
    // already, or the parsing fails.
    const settings = JSON.parse(localStorage["vyra_bot_settings_v1"]);
    settings.providers.gemini_byok = { apiKey, baseUrl: address, defaultModel: "" };
    localStorage["vyra_bot_settings_v1"] = JSON.stringify(settings);
  }, { address: services.address, apiKey: services.key });
  await studio.open(page);

  const stage = page.locator("canvas[data-stage]");
  /** How many pixels are bright in the middle, where the face is, and outside. */
  const lights = () => stage.evaluate((canvas: HTMLCanvasElement) => {
    const { width, height } = canvas;
    const pixels = canvas.getContext("2d")?.getImageData(0, 0, width, height).data ?? [];
    const counts = { face: 0, outside: 0 };
    for (let index = 0; index < width * height; index += 1) {
      if ((pixels[4 * index] ?? 0) > 60) counts[Math.abs((index % width) - width / 2) < height * 0.3 ? "face" : "outside"] += 1;
    }
    return counts;
  });
  // A cloud must be drawn before it is measured, as the later comparison divides by this count.
  await expect.poll(async () => (await lights()).outside).toBeGreaterThan(100);
  const cloud = await lights();
  await page.waitForTimeout(1000);
  expect(await lights()).toEqual(cloud);

  // The wait begins before the click, or a window that opens quickly would be missed.
  const popup = page.waitForEvent("popup");
  await page.getByRole("button", { name: "Stage", exact: true }).click();
  await page.getByRole("menuitem", { name: "Show the face in a window of its own" }).click();
  const face = (await popup).locator("canvas");
  // A canvas with nothing on it compresses to a much shorter address, so the length tells that a
  // face is drawn.
  await expect.poll(() => face.evaluate((canvas: HTMLCanvasElement) => canvas.toDataURL().length)).toBeGreaterThan(20_000);
  await face.evaluate((canvas: HTMLCanvasElement) => {
    const seen = new Set<string>();
    // The set keeps each picture once, so the title counts how many different ones were seen, not
    // how often it looked.
    setInterval(() => (canvas.title = `${seen.add(canvas.toDataURL()).size} expressions`), 50);
  });

  // Thirty sentences keep the voice busy while the lights are being counted.
  model.say("The build is green. It took four minutes. ".repeat(15));
  await send(page, "How is the build?");
  // If 1000 bright pixels lay outside before, fewer than 600 may be left there while it speaks.
  await expect.poll(async () => (await lights()).outside / cloud.outside).toBeLessThan(0.6);
  // Without a word it only blinks.
  await expect(face).toHaveAttribute("title", /^[3-6] /);
  await services.close();
});

test("the nebula leaves no traces behind when the graphics card comes back", async ({ page, studio }) => {
  await page.addInitScript(() => {
    const { getContext } = HTMLCanvasElement.prototype;
    // The original still makes the context; the wrapper only keeps the extension with which the
    // test can take the card away and give it back.
    HTMLCanvasElement.prototype.getContext = function (this: HTMLCanvasElement, kind: string, options?: unknown) {
      const context = Reflect.apply(getContext, this, [kind, options]) as WebGL2RenderingContext;
      if (kind === "webgl2") Object.assign(globalThis, { card: context.getExtension("WEBGL_lose_context") });
      return context;
    } as typeof getContext;
  });
  await studio.open(page);
  const stage = page.locator("canvas[data-stage]");
  const brightPixels = () => stage.evaluate((canvas: HTMLCanvasElement) => {
    const pixels = canvas.getContext("2d")?.getImageData(0, 0, canvas.width, canvas.height).data ?? [];
    return pixels.filter((light, index) => index % 4 === 0 && light > 60).length;
  });
  await expect.poll(brightPixels).toBeGreaterThan(100);
  // It moves under the pointer.
  await stage.hover();
  const before = await brightPixels();
  await page.evaluate(async () => {
    const { card } = globalThis as unknown as { card: WEBGL_lose_context };
    card.loseContext();
    // Loss is reported to the page by an event, so the pause lets the studio react to it before
    // the context returns.
    await new Promise((resolve) => setTimeout(resolve, 500));
    card.restoreContext();
  });
  await page.waitForTimeout(3000);
  // Traces that are never wiped would add up to more light. With 1000 bright pixels before, 1300
  // are already too many.
  expect(await brightPixels()).toBeLessThan(1.3 * before);
});

test("without 3D an orb stands there; the owner moves the stage, hides it and brings it back", async ({ page, studio }) => {
  await page.addInitScript(() => {
    const { getContext } = HTMLCanvasElement.prototype;
    HTMLCanvasElement.prototype.getContext = function (this: HTMLCanvasElement, kind: string, options?: unknown) {
      // Both "webgl" and "webgl2" get null, as on a machine without them, while "2d" goes through
      // to the original.
      return kind.startsWith("webgl") ? null : Reflect.apply(getContext, this, [kind, options]);
    } as typeof getContext;
  });
  await studio.open(page);
  const sidebar = page.getByRole("navigation", { name: "Sidebar" });
  const floating = page.getByRole("region", { name: "Stage" });
  const choose = async (entry: string) => {
    await page.getByRole("button", { name: "Stage", exact: true }).click();
    await page.getByRole("menuitem", { name: entry }).click();
  };
  await expect(sidebar.locator("canvas[style*='126px']")).toBeVisible();

  await choose("Float over the window");
  const before = await floating.boundingBox();
  await page.getByRole("button", { name: "Move the stage" }).press("ArrowRight");
  await page.getByRole("button", { name: "Size of the stage" }).press("ArrowDown");
  // One key press is worth 16 pixels on either handle: from x 100 and width 200 to x 116 and width
  // 216.
  await expect.poll(() => floating.boundingBox()).toMatchObject({ x: (before?.x ?? 0) + 16, width: (before?.width ?? 0) + 16 });

  await choose("Hide the stage");
  await expect(floating).toBeHidden();
  // The choice must outlast the reload: the button that shows the stage again is looked for on the
  // fresh page.
  await page.reload();
  await page.getByRole("button", { name: "Show the stage" }).click();
  await page.getByRole("button", { name: "Collapse Left Sidebar" }).click();
  await expect(page.getByRole("main").getByText("Listening quietly")).toBeVisible();
});
