/*
 * Puts the chat widget on web pages and uses it as a visitor would. The tests in the `describe`
 * block need no studio: a small server hands out the page, the built script and a fixed answer,
 * and `html` and `policy` decide what the next page load gets. They therefore have to be set
 * before `goto`. The last test connects the widget and an embedded frame to a running studio, with
 * a separate visitor's browser on one side and the owner's settings on the other.
 */
import { test as plainTest, type Page } from "@playwright/test";
import { hostname } from "node:os";
import { readFileSync } from "node:fs";
import { doorPort } from "../../src/common/fleet/door-protocol.ts";
import { readBody, serve, type RunningServer } from "../world/serve.ts";
import { startPhone } from "./phone.ts";
import { expect, lastRequest, test } from "./studio-with-model.ts";

const launcher = (page: Page) => page.getByRole("button", { name: "Open Tea helper" });
const log = (page: Page) => page.getByRole("log");

async function ask(page: Page, question: string): Promise<void> {
  await page.getByRole("textbox", { name: "Your question" }).fill(question);
  await page.keyboard.press("Enter");
}

plainTest.describe("on somebody's website", () => {
  const tag = '<script src="/vyra-embed.js" data-title="Tea helper" data-bot-id="tea" data-endpoint="/" defer></script>';
  // Filled by the server's handler and read by the tests, so that they can check what was really
  // sent.
  const questions: unknown[] = [];
  let shop: RunningServer;
  let html = "";
  let policy = "";

  plainTest.beforeAll(async () => {
    shop = await serve(async (request, response) => {
      // Read from the build's output, so the script has to be built before these tests run.
      if (request.url === "/vyra-embed.js") return void response.setHeader("content-type", "text/javascript").end(readFileSync("dist/page/vyra-embed.js"));
      if (request.url === "/api/embed/chat") {
        questions.push(JSON.parse(await readBody(request)));
        // The status says failure although the body holds a reply: the widget has to show the
        // reply all the same. Its tags must appear as text and not turn into bold print.
        return void response.writeHead(500).end(JSON.stringify({ reply: "<b>From</b> 9 to 5" }));
      }
      response.setHeader("content-type", "text/html");
      if (policy) response.setHeader("content-security-policy", policy);
      response.end(`<!doctype html><title>Tea</title><body><h1>Tea</h1>${html}`);
    });
  });
  plainTest.afterAll(() => shop.close());
  plainTest.beforeEach(() => {
    // Emptied in place, because the handler keeps pushing into this same array.
    questions.length = 0;
    html = tag;
    policy = "";
  });

  const pages: [string, { html?: string; policy?: string; width?: number }][] = [
    ["as it stands", {}],
    ["twice", { html: tag + tag }],
    ["where no styles or scripts may stand in the page", { policy: "default-src 'self'; style-src 'self'; require-trusted-types-for 'script'; trusted-types 'none'" }],
    ["beside rules for everything", { html: `<style>* { position: static !important; color: red; all: revert } button, input, div { display: none; width: 3px } div { transform: rotate(9deg) }</style>${tag}` }],
    ["where prototypes are frozen and names taken", {
      html: `<form id="vyra-embed-form"></form><script>for (const type of [Object, Array, Function, Element, HTMLElement, Node, Event, Promise]) Object.freeze(type.prototype)</script>${tag}`,
    }],
    ["on a phone", { width: 320 }],
  ];
  for (const [name, shown] of pages) {
    plainTest(`the chat works ${name}`, async ({ page }) => {
      // Fields that a case leaves out fall back to the plain tag and no policy. The outer
      // parentheses are needed, as a statement that begins with a brace would be read as a block.
      ({ html = tag, policy = "" } = shown);
      const problems: string[] = [];
      page.on("pageerror", ({ message }) => problems.push(message));
      // The browser itself logs the deliberate status 500 as an error, so messages with that
      // number don't count as problems.
      page.on("console", (message) => message.type() === "error" && !message.text().includes("500") && problems.push(message.text()));
      if (shown.width) await page.setViewportSize({ width: shown.width, height: 568 });
      // Runs before the page's own scripts and lists the global names of that moment. A property
      // defined this way isn't enumerable, so `namesBefore` doesn't turn up among the new names
      // later.
      await page.addInitScript(() => void Object.defineProperty(window, "namesBefore", { value: Object.keys(window) }));
      await page.goto(`http://127.0.0.1:${shop.port}/`);
      // Also holds for the case with two tags: the second script must not add another button.
      await expect(launcher(page)).toHaveCount(1);
      await launcher(page).click();
      // Blanks alone must not be sent; the check of `questions` below allows just the one real
      // question.
      await ask(page, "   ");
      await ask(page, "When are you open?");
      await expect(log(page)).toContainText("<b>From</b> 9 to 5");
      // The page doesn't say in which encoding it is.
      await expect(page.getByText("Powered by Vyra-Bot Studio · Bot #tea")).toBeVisible();
      expect(questions).toEqual([{ botId: "tea", message: "When are you open?", pageUrl: page.url() }]);
      const room = await page.getByRole("dialog", { name: "Tea helper" }).evaluate((panel) => {
        const { left, top, right, bottom, height } = panel.getBoundingClientRect();
        // The smallest distance between the panel and an edge of the window. In a window 320 wide,
        // a panel reaching to 330 gives -10 and fails.
        return { around: Math.min(left, top, innerWidth - right, innerHeight - bottom), height };
      });
      expect(room.around).toBeGreaterThanOrEqual(0);
      expect(room.height).toBeGreaterThan(300);
      expect(problems).toEqual([]);
      const newNames = await page.evaluate(() => Object.keys(window).filter((known) => !(window as unknown as { namesBefore: string[] }).namesBefore.includes(known)));
      expect(newNames).toEqual(["__VYRA_EMBED_INITIALIZED__"]);
    });
  }

  plainTest("it goes by the keyboard alone, and leaves the page's own shortcuts out", async ({ page }) => {
    // The page's shortcut listens for "s", with which "sugar?" begins. If the keystroke reached it
    // with a target other than an input, the title would change to "Search".
    html = `<script>addEventListener("keydown", ({ key, target }) => { if (key === "s" && target.tagName !== "INPUT") document.title = "Search" })</script>${tag}`;
    await page.goto(`http://127.0.0.1:${shop.port}/`);
    await launcher(page).press("Enter");
    // Typed to whatever has the focus, so this works only if opening the chat moves the focus into
    // its field.
    await page.keyboard.type("sugar?");
    await page.keyboard.press("Enter");
    await expect(log(page)).toContainText("9 to 5");
    await page.keyboard.press("Escape");
    await expect(log(page)).toBeHidden();
    await expect(launcher(page)).toBeFocused();
    expect(await page.title()).toBe("Tea");
  });

  plainTest("it claims nothing where the page lets no question out", async ({ page }) => {
    // Forbids the page's scripts to connect anywhere, so the question fails in the browser before
    // it reaches the server.
    policy = "connect-src 'none'";
    await page.goto(`http://127.0.0.1:${shop.port}/`);
    await launcher(page).click();
    await ask(page, "Hello?");
    await expect(log(page)).toContainText("didn't get through");
  });
});

test("a stranger asks the owner's bot, which knows what the owner has written for strangers and nothing else", async ({ page, studio, model }) => {
  await studio.open(page);
  await page.getByRole("button", { name: "Settings" }).click();
  await page.getByRole("tab", { name: "Devices" }).click();
  await page.getByRole("switch", { name: "Let your devices in" }).click();
  const visitor = await startPhone(studio.doorAddress);
  const shop = await serve((_request, response) => {
    const door = `http://${hostname().toLowerCase()}.local:${doorPort}`;
    response.setHeader("content-type", "text/html").end(`<!doctype html><script src="${door}/vyra-embed.js" data-title="Tea helper" data-endpoint="${door}" defer></script>
      <iframe title="frame" src="${door}/?widget=true&role=visitor&owner=Tea%20%3Cb%3E" style="width: 380px; height: 500px"></iframe>`);
  });
  try {
    await visitor.page.goto(`http://127.0.0.1:${shop.port}/`);
    await launcher(visitor.page).click();
    // Asked before "Answer visitors" is switched on, so the visitor is turned away and no reply
    // has been queued for the model.
    await ask(visitor.page, "Anybody there?");
    await expect(log(visitor.page)).toContainText("Nobody can answer here at the moment.");

    await page.getByRole("tab", { name: "Business" }).click();
    await page.getByRole("switch", { name: "Answer visitors" }).click();
    await page.getByRole("textbox", { name: "What visitors may know" }).fill("Open from 9 to 5.");
    await expect(page.getByText("Your website can't reach this computer yet")).toBeVisible();
    // The first reply is for the script's chat and the second for the frame, in the order in which
    // they ask below.
    model.say("From 9 to 5.").say("Green tea.");
    await ask(visitor.page, "When are you open?");
    await expect(log(visitor.page)).toContainText("From 9 to 5.");
    expect(lastRequest(model)).toContain("Open from 9 to 5.");
    expect(lastRequest(model)).not.toContain("vyra_action");

    const frame = visitor.page.frameLocator("iframe");
    // The frame's address carries the name percent-encoded; decoded, it must show as plain text
    // with its tags visible.
    await expect(frame.getByRole("main", { name: "Tea <b>" })).toBeVisible();
    await frame.getByRole("textbox", { name: "Your question" }).fill("Which tea?");
    await frame.getByRole("button", { name: "Send" }).click();
    await expect(frame.getByRole("log")).toContainText("Green tea.");

    await page.getByRole("button", { name: "Show their questions" }).click();
    await expect(page.getByRole("list", { name: "Questions of visitors" })).toContainText("When are you open?");
  } finally {
    await visitor.close();
    await shop.close();
  }
});
