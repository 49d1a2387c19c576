import { hostOf, parseTypedSite } from "#common/net/address.ts";
import { shownAddress } from "#common/net/shown-address.ts";
import type { IdeaCard } from "#common/operations/idea-operations.ts";
import { shorten } from "#common/text/shorten.ts";
import { webAddressesIn } from "#common/text/web-addresses.ts";
import { chatStore, getCurrentChatSessionId, messagesIn } from "#conversation/session/chat-store.ts";
import { appAtlas } from "#workbench/atlas/app-atlas.ts";
import { atlasTree } from "#workbench/atlas/atlas-views.ts";
import { chooseAtlasNode } from "#workbench/atlas/card-of-node.ts";
import { ideaBucketStore } from "#workbench/ideas/idea-bucket-store.ts";
import { visualTaskDispatcher } from "#workbench/visual-task/visual-task-dispatcher.ts";
import { showToast } from "../../kit/overlays/show-toast.ts";
import type { SendPanelPrompt } from "../app/send-panel-prompt.ts";
import { ideaPicture } from "./idea-picture.ts";

const longestTitle = 40;

export interface IdeaSection {
  slug: string;
  title: string;
}

export interface NewIdea {
  title: string;
  note: string;
  sourceUrl: string;
  imageDataUrl: string;
  goldMarkup: IdeaCard["goldMarkup"];
  /** The section's slug, "" for none. */
  section: string;
}

/** "all" or the tray that is shown. */
export type TrayFilter = "all" | "inbox" | "section_edits" | "later";

/** False where there is nothing to keep. */
export async function captureIdea(cwd: string, idea: NewIdea, tray: TrayFilter, sections: readonly IdeaSection[]): Promise<boolean> {
  const { title, note, sourceUrl, imageDataUrl, goldMarkup, section } = idea;
  const written = sourceUrl.trim();
  if (!title.trim() && !note.trim() && !written && !imageDataUrl) return false;
  const pinned = sections.find(({ slug }) => slug === section);
  // Phones share a page as its title and its address.
  const address = (/\s/.test(written) && webAddressesIn(written)[0]) || written;
  const example = parseTypedSite(address);
  await ideaBucketStore.saveCard({
    cwd,
    card: {
      title: title.trim() || (example && shownAddress(hostOf(example))) || "Captured Visual Idea",
      // What is no address are still the owner's words.
      note: [note.trim(), example ? written.replace(address, "").trim() : written].filter(Boolean).join("\n"),
      ...(example && { sourceUrl: address }),
      ...(imageDataUrl && { imageDataUrl, goldMarkup }),
      tray: tray === "all" ? (section ? "section_edits" : "inbox") : tray,
      pinnedSectionSlug: section ? (pinned?.slug ?? section) : null,
      pinnedSectionTitle: section ? (pinned?.title ?? section) : null,
      status: section ? "pinned" : "unassigned",
    },
  });
  return true;
}

/** Has the agent, or the coding program that the owner has chosen for it, build the idea. */
export async function promoteIdea(cwd: string, card: IdeaCard, sendPrompt: SendPanelPrompt): Promise<void> {
  const sessionId = getCurrentChatSessionId();
  const isForSection = turnToSection(card.pinnedSectionSlug);
  await ideaBucketStore.saveCard({ cwd, scope: card.scope, card: { ...card, status: "building" } });
  const { title, note, sourceUrl, goldMarkup, pinnedSectionTitle } = card;
  const instruction = [
    `Promote Idea Bucket card "${title}" into a new 🔴 PLANNING section planet. Notes: ${note || "None"}`,
    sourceUrl && ` · Reference: ${sourceUrl}`,
    goldMarkup.length > 0 && ` · Includes ${goldMarkup.length} gold canvas markup annotation(s)`,
    ".",
  ].filter(Boolean).join("");
  const picture = card.imageDataUrl && (await ideaPicture(card).catch(() => null));
  const label = `Build the idea “${title}”`;
  let isTaken = Promise.resolve(true);
  const { sentTo } = await visualTaskDispatcher.dispatchVisualTask({
    cwd,
    instruction,
    sectionTitle: pinnedSectionTitle || title,
    selection: null,
    onNativeDispatch(prompt) {
      isTaken = sendPrompt(`${prompt}\nBuild it into the app now${picture ? ". The picture shows what the owner means; the golden lines on it are his" : ""}.`, {
        // He has written the idea himself. What its section is called, his app's code says, or a plan.
        ownersWords: `Build my idea "${title}" into the app. ${note}`,
        label,
        isAboutWholeProject: !isForSection,
        sessionId,
        ...(picture && { attachments: [picture] }),
      });
    },
  });
  if (sentTo) showToast(picture ? `${sentTo} has the task, but can't get the picture.` : `${sentTo} has the task.`);
  if (!(await isTaken)) await ideaBucketStore.setStatus(card, cwd);
  else if (!sentTo) followBuilding(card, cwd, label, sessionId);
}

/** The idea is done once the answer to its prompt has written files. If it isn't as he wants it, its menu takes that back. */
function followBuilding(card: IdeaCard, cwd: string, label: string, sessionId: string): void {
  const begunAt = Date.now() - 1000;
  const stop = chatStore.subscribe(() => {
    const messages = messagesIn(sessionId);
    const asked = messages.findLastIndex(({ displayLabel, timestamp }) => displayLabel === label && timestamp >= begunAt);
    const reply = asked === -1 ? undefined : messages.slice(asked + 1).find(({ role }) => role === "assistant");
    if (!reply || reply.isStreaming) return;
    stop();
    if (reply.hasWritten && !reply.error) void ideaBucketStore.setStatus({ ...card, status: "shipped" }, cwd);
  });
}

/** Asks nothing: the toast brings the idea back. */
export async function deleteIdea(cwd: string, card: IdeaCard): Promise<void> {
  const { id, scope, title } = card;
  const isDeleted = await ideaBucketStore.deleteCard({ id, scope, cwd });
  const name = `“${shorten(title, longestTitle)}”`;
  if (isDeleted) showToast(`Deleted ${name}`, { undo: () => void ideaBucketStore.saveCard({ cwd, scope, card }) });
  else showToast(`${name} could not be deleted. Try again in a moment.`, { tone: "failed" });
}

/** What is built for a section is built where that section is worked on. False where there is none. */
function turnToSection(slug: string | null): boolean {
  const { index, assignments } = appAtlas.getState();
  const node = slug && index ? atlasTree({ index, assignments }, "human_tree").find((section) => section.slug === slug) : undefined;
  if (node) chooseAtlasNode(node);
  return node !== undefined;
}
