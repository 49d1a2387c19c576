// @vitest-environment happy-dom
import { afterEach, expect, it, vi } from "vitest";

afterEach(() => vi.unstubAllGlobals());

it("hands on what was typed when its window is gone, once and without a secret", async () => {
  const held = new Set<string>();
  vi.stubGlobal("navigator", { locks: {
    request: async (name: string, ...[options, call = options]: (() => unknown)[]) => {
      if (held.has(name)) throw new DOMException("It took too long.", "TimeoutError");
      if (call === options) held.add(name);
      return call?.();
    },
  } });
  const openWindow = async () => {
    vi.resetModules();
    const { changeDraft, composerDraft } = await import("#conversation/session/composer-draft.ts");
    const { keepDraft } = await import("./keep-draft.ts");
    keepDraft();
    await new Promise((resolve) => setTimeout(resolve));
    const { turnState } = await import("#turn/turn-state.ts");
    const type = (text: string) => {
      changeDraft(() => ({ text }));
      dispatchEvent(new Event("pagehide"));
    };
    const ask = (text: string) => {
      turnState.patch({ routeClarification: { id: "", text, attachments: [], options: {}, platformId: "", platformName: "", platformShortName: "", reason: "", noRouterOnline: false } });
      type("");
    };
    return { type, ask, typed: () => composerDraft.getState().text };
  };

  const first = await openWindow();
  first.type("Compare the desks");
  expect((await openWindow()).typed()).toBe("");
  held.clear();
  expect((await openWindow()).typed()).toBe("Compare the desks");
  expect((await openWindow()).typed()).toBe("");

  const asking = await openWindow();
  asking.ask("Fix the cart");
  held.clear();
  expect((await openWindow()).typed()).toContain("Fix the cart");

  first.type("Use sk-ant-api03-0123456789abcdef0123 for it");
  expect(JSON.stringify({ ...localStorage })).not.toContain("sk-ant");
});
