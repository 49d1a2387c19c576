// @vitest-environment happy-dom
import { expect, it } from "vitest";
import { chatStore } from "#conversation/session/chat-store.ts";
import { changeDraft, composerDraft } from "#conversation/session/composer-draft.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { followGivenBack } from "#turn/give-back.ts";
import { newSession } from "#turn/sessions/new-session.ts";
import { toasts } from "../../kit/overlays/show-toast.ts";
import { ingestComposerFiles } from "../attachments/ingest-files.ts";
import { tellOfLeftDrafts } from "./left-drafts.ts";

it("leaves what is typed for one project in its chat, and brings it along where the owner wants that", async () => {
  const makeProject = (name: string) => projectHub.upsertProjectFromIdentityLock({ projectName: name });
  const [tea, oak] = [await makeProject("Tea"), await makeProject("Oak")];
  chatStore.updateSessions(() => [["tea", tea], ["orders", tea], ["oak", oak]].map(([id, project]) =>
    newSession({ id: id as string, title: `About ${id as string}`, botId: "" }, project as typeof tea)));
  chatStore.setActiveSession("tea");
  const stops = [followGivenBack(), tellOfLeftDrafts()];
  const typedIn = (chat: string) => {
    chatStore.setActiveSession(chat);
    return composerDraft.getState().text;
  };
  changeDraft(() => ({ text: "Cancel the delivery" }));
  expect(["orders", "oak", "orders"].map(typedIn)).toEqual(["Cancel the delivery", "", "Cancel the delivery"]);
  expect(typedIn("oak")).toBe("");
  expect(toasts.getState().at(-1)?.text).toBe("What you were writing waits in “About orders”");
  chatStore.updateSession("oak", (chat) => ({ ...chat, title: "About orders" }));
  expect([typedIn("orders"), typedIn("oak")]).toEqual(["Cancel the delivery", ""]);
  expect(toasts.getState().at(-1)?.text).toBe("What you were writing waits in “About orders” of Tea");
  toasts.getState().at(-1)?.undo?.();
  expect([composerDraft.getState().text, typedIn("tea")]).toEqual(["Cancel the delivery", ""]);

  // Read while he turns to the other company.
  const reading = ingestComposerFiles([new File(["4,50"], "prices.txt")]);
  typedIn("oak");
  await reading;
  expect(composerDraft.getState().attachments).toEqual([]);
  typedIn("tea");
  expect(composerDraft.getState().attachments).toMatchObject([{ name: "prices.txt" }]);
  for (const stop of stops) stop();
});
