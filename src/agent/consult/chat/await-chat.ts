import type { DockedBrowserAgent } from "#agent/browser/core/contract.ts";
import { isSignInPage } from "#common/net/sign-in-address.ts";
import { pause } from "#common/pause.ts";
import { webAiProviders } from "#settings/web-ai-providers.ts";
import { detectBlockedWebAiTab } from "./blocked-tab.ts";
import { runInChat, type ChatTab } from "./chat-tab.ts";
import { detectWebAiProvider } from "./find-provider.ts";

const lookEveryMs = 700;
/** A page that shows no field to write in by then wants something first, such as a consent. */
const longestOpeningMs = 20_000;

type ChatState =
  | { kind: "opening" }
  | { kind: "ready" }
  | { kind: "closed" }
  /** "owner": only he gets any further there. */
  | { kind: "owner" | "used up"; detail: string };

/** Looks until the page can take a question or tells why it can't. */
export async function awaitChat(agent: DockedBrowserAgent, chat: ChatTab, signal: AbortSignal): Promise<Exclude<ChatState, { kind: "opening" }>> {
  const deadline = performance.now() + longestOpeningMs;
  for (;;) {
    const state = await lookAtChat(agent, chat);
    signal.throwIfAborted();
    if (state.kind !== "opening") return state;
    if (performance.now() > deadline) return { kind: "owner", detail: `${webAiProviders[chat.provider].name} shows no field to write in.` };
    await pause(lookEveryMs, signal);
  }
}

export async function showToOwner(agent: DockedBrowserAgent, { id }: ChatTab): Promise<void> {
  await agent.ensureScreenVisible({ isUrgent: true });
  await agent.switchTab(id, { userInitiated: true });
}

/** Waits until he has done what the page wants of him. False when he hasn't, or it doesn't help. */
export async function awaitOwner(
  agent: DockedBrowserAgent, chat: ChatTab, { signal, longestMs }: { signal: AbortSignal; longestMs: number },
): Promise<boolean> {
  const deadline = performance.now() + longestMs;
  while (performance.now() < deadline) {
    const { kind } = await lookAtChat(agent, chat);
    signal.throwIfAborted();
    if (kind === "ready") return true;
    if (kind === "closed" || kind === "used up") return false;
    await pause(lookEveryMs, signal);
  }
  return false;
}

async function lookAtChat(agent: DockedBrowserAgent, chat: ChatTab): Promise<ChatState> {
  const { page, provider } = chat;
  const { name } = webAiProviders[provider];
  if (agent.tabWebviews.get(chat.id) !== page) return { kind: "closed" };
  if (agent.pageDialogs.has(chat.id)) return { kind: "owner", detail: `${name} asks something in a window of its own.` };
  // An earlier reading may have found a check within the page, which the owner has passed since.
  agent.markTabEmbeddedChallengeDetected(chat.id, false, "");
  // A page that looks for humans gets no script.
  if (agent.isWebviewChallengeScreen(page)) return { kind: "owner", detail: `${name} wants to see a human first.` };
  const url = page.getURL();
  if (page.isLoading() || !/^https?:/i.test(url)) return { kind: "opening" };
  const isElsewhere = isSignInPage(url) || !detectWebAiProvider(url);
  const seen = isElsewhere ? undefined : await runInChat(chat, "look");
  const block = detectBlockedWebAiTab(seen?.pageText ?? "", url);
  if (block.blocked) return { kind: block.reason === "usage_limit" ? "used up" : "owner", detail: block.detail };
  if (isElsewhere) return { kind: "owner", detail: `${name} has led to another page.` };
  return { kind: seen && seen.composer !== "missing" ? "ready" : "opening" };
}
