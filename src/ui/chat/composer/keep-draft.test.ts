// @vitest-environment happy-dom
import { afterEach, expect, it, vi } from "vitest";
import type { ChatAttachment } from "#conversation/session/chat-attachment.ts";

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
  const openWindow = async (areChatsThere = true) => {
    vi.resetModules();
    const { changeDraft, composerDraft } = await import("#conversation/session/composer-draft.ts");
    const { keepDraft } = await import("./keep-draft.ts");
    if (!areChatsThere) (await import("#conversation/session/chat-store.ts")).chatStore.beginLoading();
    keepDraft();
    await new Promise((resolve) => setTimeout(resolve));
    const [{ turnState }, { followGivenBack }, { chatStore }] = await Promise.all([
      import("#turn/turn-state.ts"), import("#turn/give-back.ts"), import("#conversation/session/chat-store.ts"),
    ]);
    followGivenBack();
    const type = (text: string) => {
      changeDraft(() => ({ text }));
      dispatchEvent(new Event("pagehide"));
    };
    const attach = (file: ChatAttachment) => {
      changeDraft(() => ({ attachments: [file] }));
      dispatchEvent(new Event("pagehide"));
    };
    const ask = (text: string, sessionId: string) => {
      turnState.patch({ routeClarification: { id: "", text, attachments: [], options: { sessionId }, platform: { id: "", name: "", shortName: "" }, reason: "", noRouterOnline: false } });
      type("");
    };
    const queue = (text: string, sessionId: string) => turnState.patch({ waitingPrompts: [{ id: "", text, sessionId, attachments: [], options: {} }] });
    const showChat = (id: string) => {
      chatStore.updateSessions(() => ["oak", "tea"].map((chat) => ({ id: chat, title: "", botId: "", createdAt: 0, updatedAt: 0, messages: [], provider: "", model: "" })));
      chatStore.setActiveSession(id);
    };
    return { type, ask, queue, asked: () => turnState.getState().routeClarification, showChat, endLoading: chatStore.endLoading, typed: () => composerDraft.getState().text, attach, attached: () => composerDraft.getState().attachments };
  };

  const first = await openWindow();
  first.type("Compare the desks");
  expect((await openWindow()).typed()).toBe("");
  held.clear();
  expect((await openWindow()).typed()).toBe("Compare the desks");
  expect((await openWindow()).typed()).toBe("");

  const asking = await openWindow();
  asking.showChat("oak");
  asking.queue("Fix the cart", "oak");
  asking.ask("Is it deployed?", "oak");
  asking.type("Compare the chairs");
  held.clear();
  // Beside another company's chat, it would go there with the next Enter.
  const reloaded = await openWindow(false);
  expect(reloaded.asked()).toMatchObject({ text: "Is it deployed?", options: { sessionId: "oak" } });
  reloaded.showChat("tea");
  reloaded.endLoading();
  expect(reloaded.typed()).toBe("");
  reloaded.showChat("oak");
  expect(reloaded.typed()).toMatch(/^Fix the cart\n\n[^]*Compare the chairs/);

  const priced = await openWindow();
  priced.showChat("oak");
  priced.attach({ id: "f", name: "prices.csv", kind: "text", mimeType: "text/csv", sizeBytes: 1e6, dataUrl: "x".repeat(1e6), mediaUrl: "/media/prices.csv", extractedText: "Desk,40" });
  held.clear();
  expect((await openWindow()).attached()).toMatchObject([{ name: "prices.csv", dataUrl: "/media/prices.csv", extractedText: "Desk,40" }]);

  first.type("Use sk-ant-api03-0123456789abcdef0123 for it");
  expect(JSON.stringify({ ...localStorage })).not.toContain("sk-ant");
});
