// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from "vitest";
import type { AtlasIndex } from "#common/operations/atlas-operations.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { getCardContext, setActiveVisualCard } from "#workbench/card-context/card-context-store.ts";
import { buildCardContextPrompt } from "#workbench/card-context/card-prompt.ts";
import { toggleScopeLock } from "./card/card-actions.ts";
import { filesOfPage } from "./card/files-of-page.ts";
import { forgetFault, noteConsoleMessage, noteFailedLoad } from "./fault-capture.ts";
import { addressOfRoute, movedTo, readLiveAddress } from "./live-address.ts";

/**
 * It keeps counting across the tests, so each call makes a project with a path of its own and no
 * card carries over from the test before.
 */
let projects = 0;
const turnToAnotherProject = () => projectHub.upsertProjectFromIdentityLock({ companyName: "Shop", projectName: `Shop ${++projects}`, projectPath: `/shop/${projects}` });

beforeEach(async () => {
  await turnToAnotherProject();
  forgetFault();
});

/**
 * The source and line given here are what the "(app:12)" in the expected summaries comes from.
 */
const say = (message: string, level: "info" | "warning" | "error" = "warning") => noteConsoleMessage({ level, message, source: "app", line: 12 });
const fault = () => getCardContext().activeCard?.lastFaultSummary;

test("what fails on the page marks the section at work, until the page or its code is another", () => {
  setActiveVisualCard({ cardId: "cart" });
  say("Ready", "info");
  expect(fault()).toBeNull();
  // The text is shaped like an access token. The pattern refuses "ghp_" right after "for", yet
  // still wants the place at the end.
  say(`No kettle for ghp_${"a1".repeat(12)}`);
  expect(fault()).toMatch(/^No kettle for (?!ghp_).*\(app:12\)$/);
  // This message clears the fault although its level is only "info"; the card itself stays active.
  say("[vite] hot updated: /src/Kettle.tsx", "info");
  expect(getCardContext().activeCard).toMatchObject({ cardId: "cart", hasRuntimeFault: false, lastFaultSummary: null });
  say("Broken cart", "error");
  // This warning comes right after the error and must not take its place in the summary.
  say("Consider adding an error boundary");
  expect(fault()).toBe("Broken cart (app:12)");
  forgetFault();
  noteFailedLoad({ url: "http://localhost:5173/", error: "Nothing answers there." });
  expect(fault()).toBe("Page load error: Nothing answers there. @ http://localhost:5173/");
});

test("a page that fails without end is noted twice a second at most, and gets a card of its own where none is active", async () => {
  // Only these clocks stand still; Date and the other timers go on as usual.
  vi.useFakeTimers({ toFake: ["performance", "setTimeout", "clearTimeout"] });
  say("First");
  expect(getCardContext().activeCard).toMatchObject({ cardId: "card_live_fault", lastFaultSummary: "First" });
  say("Second");
  say("Third");
  // "Second" and "Third" come too soon after "First" and have to wait. Once 600 ms have passed
  // only the latest of them shows, so "Second" is never seen.
  expect(fault()).toBe("First");
  vi.advanceTimersByTime(600);
  expect(fault()).toBe("Third (app:12)");
  // This one is still waiting when the project changes, and must not make a card in the next
  // project when its time comes.
  say("Of another project");
  await turnToAnotherProject();
  vi.advanceTimersByTime(600);
  expect(getCardContext().activeCard).toBeNull();
  vi.useRealTimers();
});

test("the lock holds the section's files, or those of the page where no section is chosen", () => {
  const places = [["/", ["src/Home.tsx"]], ["/products", ["src/Products.tsx"]], ["/products/:id", ["src/Detail.tsx"]]] as const;
  // Only the fields that the lookup needs are filled in, hence the cast.
  const index = { sections: places.map(([route, files]) => ({ route, files, subsections: [] })) } as unknown as AtlasIndex;
  expect(toggleScopeLock("", filesOfPage(null, "http://localhost/products"))).toContain("Choose a section first");
  expect(getCardContext().activeCard).toBeNull();
  // "/products/7" has to find "/products/:id" rather than the shorter "/products"; further down,
  // "?q=1" must not hinder a match.
  toggleScopeLock("", filesOfPage(index, "http://localhost/products/7"));
  expect(getCardContext().activeCard).toMatchObject({ scopeLockEnabled: true, files: ["src/Detail.tsx"] });
  expect(filesOfPage(index, "http://localhost/products?q=1")).toEqual(["src/Products.tsx"]);
  // Turning the lock off needs no files; only turning it on does.
  expect(toggleScopeLock("", [])).toContain("turned off");
  // A fault has made this one, which knows no files.
  setActiveVisualCard({ cardId: "card_live_fault", title: "Live Page" });
  expect(toggleScopeLock("", [])).toContain("Choose a section first");
  expect(getCardContext().activeCard?.scopeLockEnabled).toBe(false);
  expect(toggleScopeLock("", ["src/Home.tsx"])).toBe('🔒 Locked AI writes to "Live Page" (1 files).');
  // The lock goes on to a section that has no files yet, and holds nothing there.
  setActiveVisualCard({ cardId: "planned", title: "Gift cards" });
  expect(buildCardContextPrompt(getCardContext().activeCard, "Begin")).not.toContain("LOCK ACTIVE");
  // The lock was carried over but held no files, so this press fills it instead of turning it off.
  expect(toggleScopeLock("", ["src/Home.tsx"])).toBe('🔒 Locked AI writes to "Gift cards" (1 files).');
});

// "/clients/[id]/edit" is cut at its first placeholder and stays below "/shop". "localhost:3000"
// needs care because a URL parser would read "localhost:" as its scheme.
test.each([
  [addressOfRoute("http://localhost:5173/", "/cart"), "http://localhost:5173/cart"],
  [addressOfRoute("http://localhost:5173/shop", "/clients/[id]/edit"), "http://localhost:5173/shop/clients"],
  [movedTo("http://localhost:5174/", "http://localhost:5173/cart?a=1#b"), "http://localhost:5174/cart?a=1#b"],
  [readLiveAddress("cart", "http://localhost:5173/"), "http://localhost:5173/cart"],
  [readLiveAddress("localhost:3000/x", "http://localhost:5173/"), "http://localhost:3000/x"],
  [readLiveAddress("staging.tea.test:3000", ""), "http://staging.tea.test:3000/"],
  [readLiveAddress("localhost:3000", ""), "http://localhost:3000/"],
  [readLiveAddress(":3000", "http://localhost:5173/"), "http://localhost:3000/"],
  [readLiveAddress("localhost", "http://localhost:5173/"), "http://localhost/"],
])("%s", (address, expected) => expect(address).toBe(expected));
