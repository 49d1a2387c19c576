// @vitest-environment happy-dom
import { act } from "react";
import { createRoot } from "react-dom/client";
import { expect, it } from "vitest";
import { chatStore } from "#conversation/session/chat-store.ts";
import { changeDraft } from "#conversation/session/composer-draft.ts";
import { newSession } from "#turn/sessions/new-session.ts";
import { KitRoot } from "../../kit/KitRoot.tsx";
import { openSecureBlock } from "./secure-block.ts";
import { SecureBlock } from "./SecureBlock.tsx";

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

it("waits in its own chat while the owner looks at another company's, which would get the key", async () => {
  chatStore.updateSessions(() => ["tea", "oak"].map((id) => newSession({ id, title: "", botId: "b" })));
  const turnTo = (chat: string) => act(async () => chatStore.setActiveSession(chat));
  const form = () => document.querySelector<HTMLElement>('[role="alertdialog"]');
  await turnTo("tea");
  const root = createRoot(document.body.appendChild(document.createElement("div")));
  await act(async () => root.render(<KitRoot><SecureBlock onSend={() => {}} /></KitRoot>));
  await act(async () => {
    openSecureBlock("api_key");
    await import("./SecureBlockCard.tsx");
  });
  expect(form()?.hidden).toBe(false);

  await turnTo("oak");
  expect(form()?.hidden).toBe(true);
  await act(async () => changeDraft(() => ({ text: "My password is hunter22" })));
  expect(document.body.textContent).toContain("Keep it in the vault");
  await turnTo("tea");
  expect(form()?.hidden).toBe(false);
  await act(async () => root.unmount());
});
