// @vitest-environment happy-dom
import { act } from "react";
import { createRoot, type Root } from "react-dom/client";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { changeDraft, composerDraft, returnToComposer, takeDraft } from "#conversation/session/composer-draft.ts";
import { KitRoot } from "../../kit/KitRoot.tsx";
import { ingestComposerFiles } from "../attachments/ingest-files.ts";
import { Composer } from "./Composer.tsx";

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

let root: Root;
const onSend = vi.fn<(text: string, attachments?: unknown[]) => void>();
const onStop = vi.fn<() => void>();

beforeEach(async () => {
  takeDraft();
  vi.clearAllMocks();
  root = createRoot(document.body.appendChild(document.createElement("div")));
  await show({ isBusy: false });
});
afterEach(() => act(async () => root.unmount()));

const show = ({ isBusy }: { isBusy: boolean }) =>
  act(async () => root.render(
    <KitRoot>
      <Composer sessionId="s" isBusy={isBusy} onSend={onSend} onStop={onStop} />
    </KitRoot>,
  ));
const write = (text: string) => act(async () => changeDraft(() => ({ text })));
const press = (event: KeyboardEventInit) =>
  act(async () => void document.querySelector("textarea")?.dispatchEvent(new KeyboardEvent("keydown", { bubbles: true, key: "Enter", ...event })));
const buttons = () => [...document.querySelectorAll("button")].map((button) => button.getAttribute("aria-label") ?? button.textContent);

it("sends with Enter, but neither with Shift nor while an input method is open", async () => {
  await write("  Compare desks\n");
  await press({ shiftKey: true });
  await press({ isComposing: true });
  expect(onSend).not.toHaveBeenCalled();
  await press({});
  await press({});
  expect(onSend).toHaveBeenCalledExactlyOnceWith("Compare desks", undefined);
  expect(composerDraft.getState().text).toBe("");
});

it("sends once for a press and the click that follows, which never stops the turn that began", async () => {
  await write("Compare desks");
  const send = document.querySelector<HTMLElement>('[aria-label="Send message"]');
  await act(async () => void send?.dispatchEvent(new PointerEvent("pointerdown", { bubbles: true, button: 0 })));
  await show({ isBusy: true });
  await act(async () => send?.click());
  expect(onSend).toHaveBeenCalledOnce();
  expect(onStop).not.toHaveBeenCalled();
  expect(buttons()).toEqual(["Attach files", "Acts freely", "Stop AI Agent"]);
  await write("And then?");
  expect(buttons()).toContain("Send question / chat or queue next task");
});

it("sends with a finger's click, not with its press: by then the Stop would stand under it", async () => {
  await write("Compare desks");
  const send = document.querySelector<HTMLElement>('[aria-label="Send message"]');
  await act(async () => void send?.dispatchEvent(new PointerEvent("pointerdown", { bubbles: true, button: 0, pointerType: "touch" })));
  expect(onSend).not.toHaveBeenCalled();
  await act(async () => send?.click());
  expect(onSend).toHaveBeenCalledOnce();
});

it("asks for an analysis where files come without words", async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  const broken = Object.assign(new File([], "broken.log"), { text: () => Promise.reject(new Error("gone")) });
  await act(() => ingestComposerFiles([new File(["x"], "desk.PNG"), broken, new File(["BT (Hal\\(l\\)o) ET"], "a.pdf")]));
  await press({});
  const [text, attachments] = onSend.mock.calls[0] ?? [];
  expect(text).toBe("Please analyze the attached image (desk.PNG), pdf (a.pdf).");
  expect(attachments).toMatchObject([
    { kind: "image", mimeType: "image/png", dataUrl: expect.stringMatching(/^data:/) },
    { kind: "pdf", mimeType: "application/pdf", extractedText: "Hal(l)o" },
  ]);
  expect(composerDraft.getState()).toEqual({ text: "", attachments: [], filesBeingRead: 0 });
});

it("puts prompts that were never sent before what is typed meanwhile", async () => {
  await write("third");
  returnToComposer([{ text: "first", attachments: [] }, { text: "second", attachments: [] }]);
  expect(composerDraft.getState().text).toBe("first\n\nsecond\n\nthird");
});
