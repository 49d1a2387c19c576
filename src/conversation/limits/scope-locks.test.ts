// @vitest-environment happy-dom
import { describe, expect, it, vi } from "vitest";
import { setShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import { cardScopeLockOf, checkCardScopeFileAccess } from "./card-scope-lock.ts";
import { deriveScopeLockFromPrompt } from "./derive-scope-lock.ts";
import { checkScopeLockUrl } from "./scope-lock-check.ts";
import { buildScopeLockGuardScript } from "./scope-lock-page-script.ts";
import type { ScopeLock } from "./url-scope-lock.ts";
import { checkCleanRoomPathWall, onXrayModeChange, setXrayMode } from "./xray-mode.ts";

it("asks before a file outside the locked card is edited", () => {
  const lock = cardScopeLockOf({ enabled: true, cardTitle: "Jobs", allowedFiles: ["src/jobs.tsx", "index.html"] });
  const decide = (path: string) => checkCardScopeFileAccess(path, lock).decision;
  for (const path of ["./src/jobs.tsx", "SRC\\Jobs.tsx", "/work/shop/src/jobs.tsx", ".daravor/plans/a.md", "./index.html", "/work/shop/index.html"]) expect(decide(path)).toBe("allow");
  for (const path of ["src/bills.tsx", "old-src/jobs.tsx", ".daravor/../src/bills.tsx", "contact/index.html"]) expect(decide(path)).toBe("ask");
  expect(checkCardScopeFileAccess("src/bills.tsx", null).decision).toBe("allow");
});

it("keeps to the clean room unless the owner wants a clone, and tells the shell", () => {
  const xraySetMode = vi.fn(() => Promise.reject(new Error("not now")));
  const told = vi.fn();
  setShellBridge({ xraySetMode } as Partial<ShellBridge> as ShellBridge);
  const stop = onXrayModeChange(told);
  expect([setXrayMode("ui_clone_extend"), checkCleanRoomPathWall("app.asar").decision]).toEqual(["ui_clone_extend", "allow"]);
  expect([setXrayMode("anything"), checkCleanRoomPathWall("app.asar").decision]).toEqual(["clean_room_spec", "deny"]);
  expect(xraySetMode.mock.calls.flat()).toEqual([{ mode: "ui_clone_extend" }, { mode: "clean_room_spec" }]);
  expect(told).toHaveBeenCalledTimes(2);
  stop();
  setShellBridge(null);
});

const messages = "https://www.facebook.com/messages/t/12";
const shop = "https://www.shop.test/orders/7?tab=2";

it.each([
  ["watch the videos in the chat", "", "facebook.com/messages/*"],
  ["answer Ana", messages, "facebook.com/messages/*"],
  ["go to lowes.com and find a rake", messages, undefined],
  ["open web.facebook.com and answer Ana", messages, "facebook.com/messages/*"],
  ["sum up this chat", "https://www.messenger.com/t/12", "facebook.com/messages/*"],
  ["sum up this chat", "", undefined],
  ["check my messages", "", "facebook.com/messages/*"],
  ["check my messages", "https://www.linkedin.com/feed", undefined],
  ["check my messages in Gmail", "", undefined],
  ["Sum up my messages in Outlook", "", undefined],
  ["Make Bob's invoice in Jobber", messages, undefined],
  ["Check my messages on Instagram", "", undefined],
  ["Post our offer on Facebook", messages, undefined],
  ["Open Instagram and post the video", messages, undefined],
  ["Watch the Instagram reel that Ana sent", messages, "facebook.com/messages/*"],
  ["Add a messenger to my website", "", undefined],
  ["Fix the badge in the messenger", "http://localhost:3000/", undefined],
  ["google the way to Ana", messages, undefined],
  ["What's the weather in Rome?", messages, undefined],
  ["Check my calendar", messages, undefined],
  ["Create an invoice and send it to Ana", messages, undefined],
  ["Write a post about oak trees for our website", messages, undefined],
  ["Write her that we come on Friday", messages, "facebook.com/messages/*"],
  ["Ask Claude to shorten the offer", messages, undefined],
  ["What did Ana say about Rome?", messages, "facebook.com/messages/*"],
  // Its search and its cart are on the site as well.
  ["Don’t leave this site", shop, "shop.test/*"],
  ["Stay on the page", shop, "shop.test/orders/*"],
  ["stay on this page", "https://shop.test", "shop.test/*"],
  ["stay on this page", "about:blank", undefined],
  ["find a rake", shop, undefined],
])('"%s" on "%s" locks to %s', (prompt, url, label) => {
  expect(deriveScopeLockFromPrompt(prompt, url)?.label).toBe(label);
});

describe("what a lock lets through, to the agent and to a click in the page", () => {
  const locks = {
    messages: deriveScopeLockFromPrompt("answer Ana", messages),
    orders: deriveScopeLockFromPrompt("stay on this page", shop),
    shop: deriveScopeLockFromPrompt("stay on this site", shop),
    none: null,
  };
  const shim = (url: string) => `https://l.facebook.com/l.php?u=${encodeURIComponent(url)}`;

  it.each<[keyof typeof locks, string, boolean]>([
    ["messages", messages, true],
    ["messages", "https://www.messenger.com/t/9", true],
    ["messages", "https://m.facebook.com/login", true],
    ["messages", "http://localhost:5173/login", true],
    ["messages", "https://www.facebook.com/reel/5", true],
    ["messages", "https://www.facebook.com/ana.banana", false],
    ["messages", "https://business.facebook.com/messages", false],
    ["messages", shim("https://www.instagram.com/reels/5"), true],
    ["messages", `https://www.google.com/url?q=${encodeURIComponent(shim("https://evil.test/messages"))}`, false],
    ["orders", "https://shop.test/orders", true],
    ["orders", "https://shop.test/cart", false],
    ["orders", "https://shop.test.evil.test/orders", false],
    ["orders", "javascript:void(0)", true],
    ["shop", "https://signin.shop.test/", true],
    ["shop", "https://othershop.test/", false],
    ["none", "https://evil.test/", true],
  ])("%s: %s", (name, url, isAllowed) => {
    expect(checkScopeLockUrl(url, locks[name]).allowed).toBe(isAllowed);
    expect(reachesLink(locks[name], url)).toBe(isAllowed);
  });

  /** The script runs in the same page each time, as it does for the agent. */
  function reachesLink(lock: ScopeLock | null, url: string): boolean {
    expect(new Function(`return ${buildScopeLockGuardScript(lock)}`)()).toBe(true);
    const link = document.createElement("a");
    link.setAttribute("href", url);
    document.body.replaceChildren(link);
    let isReached = false;
    link.addEventListener("click", (event) => {
      isReached = true;
      event.preventDefault();
    });
    link.click();
    return isReached;
  }
});
