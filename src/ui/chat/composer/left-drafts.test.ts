// @vitest-environment happy-dom
import { afterEach, expect, it } from "vitest";
import { chatStore } from "#conversation/session/chat-store.ts";
import { changeDraft, composerDraft } from "#conversation/session/composer-draft.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { followGivenBack } from "#turn/give-back.ts";
import { deleteChatSession } from "#turn/sessions/manage-chats.ts";
import { newSession } from "#turn/sessions/new-session.ts";
import { turnState } from "#turn/turn-state.ts";
import { toasts } from "../../kit/overlays/show-toast.ts";
import { ingestComposerFiles } from "../attachments/ingest-files.ts";
import { tellOfLeftDrafts } from "./left-drafts.ts";

const stops: (() => void)[] = [];
afterEach(() => stops.splice(0).forEach((stop) => stop()));

const typedIn = (chat: string) => {
  chatStore.setActiveSession(chat);
  return composerDraft.getState().text;
};

it("leaves what is typed for one project in its chat, and brings it along where the owner wants that", async () => {
  const makeProject = (name: string) => projectHub.upsertProjectFromIdentityLock({ projectName: name });
  const [tea, oak] = [await makeProject("Tea"), await makeProject("Oak")];
  chatStore.updateSessions(() => [["tea", tea], ["orders", tea], ["oak", oak]].map(([id, project]) =>
    newSession({ id: id as string, title: `About ${id as string}`, botId: "" }, project as typeof tea)));
  chatStore.setActiveSession("tea");
  stops.push(followGivenBack(), tellOfLeftDrafts());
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
});

it("leaves it, with its files, in a chat without a project or with another bot, also while that is deleted", async () => {
  const tea = await projectHub.upsertProjectFromIdentityLock({ projectName: "Tea" });
  chatStore.updateSessions(() => [
    newSession({ id: "books", title: "Books", botId: "" }), newSession({ id: "letters", title: "Letters", botId: "" }),
    newSession({ id: "tea", title: "Tea", botId: "" }, tea), newSession({ id: "quotes", title: "Quotes", botId: "estimator" }, tea),
  ]);
  chatStore.setActiveSession("books");
  changeDraft(() => ({ text: "", attachments: [] }));
  turnState.patch({ givenBack: [] });
  stops.push(followGivenBack());
  changeDraft(() => ({ text: "Who owes me most?" }));
  await ingestComposerFiles([new File(["Ada,40"], "clients.csv")]);
  expect(["letters", "tea", "quotes", "books"].map(typedIn)).toEqual(["", "", "", "Who owes me most?"]);
  expect(composerDraft.getState().attachments).toMatchObject([{ name: "clients.csv" }]);
  typedIn("tea");
  changeDraft(() => ({ text: "Which tea sells best?" }));
  expect(["quotes", "tea"].map(typedIn)).toEqual(["", "Which tea sells best?"]);

  changeDraft(() => ({ text: "" }));
  typedIn("books");
  const deleted = deleteChatSession("books");
  expect(composerDraft.getState()).toMatchObject({ text: "", attachments: [] });
  deleted?.restore();
  expect(composerDraft.getState()).toMatchObject({ text: "Who owes me most?", attachments: [{}] });
});
