/*
 * Reads a page without showing it, and opens the visible browser when that yields too little.
 * Input becomes an address, passes the blocklist, and is fetched through the shell or, failing
 * that, over the HTTP bridge. A usable result updates the agent's current page and its cached
 * snapshot; an unusable one leads to navigation and an ordinary reading. An abort throws after
 * each of the two long waits, so that no later step runs for a cancelled task.
 */
import { z } from "zod";
import { headlessFetchPath } from "#common/fleet/door-protocol.ts";
import { checkNavigationBlocklist } from "#common/guards/navigation-blocklist.ts";
import { parseAddress } from "#common/net/address.ts";
import { plainSearchAddress } from "#common/net/web-search.ts";
import type { HeadlessFetchResult } from "#common/operations/page-fetch-operations.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { headersForHome } from "#models/home-base/home-base-pairing.ts";
import { request } from "#platform/http/request.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { currentSettings } from "#settings/settings-store.ts";
import type { WritableAgent } from "../core/contract.ts";
import { writtenAddressesIn } from "../navigation-guards/written-addresses.ts";
import { canReadInBackground } from "./headless-choice.ts";
import type { HeadlessFields, HeadlessMethods } from "./headless-contract.ts";
import { describeFetchedPage } from "./headless-reading.ts";

const localBridge = "http://127.0.0.1:47821";
/**
 * How long the bridge may take until its first byte.
 */
const bridgeLimitMs = 20_000;
/** A shorter text is a page that hasn't been made yet. */
const shortestText = 40;

/**
 * The bridge's answer arrives as plain JSON, so its shape is checked. Only `ok` is required; the
 * other fields may be absent, and their readers supply defaults.
 */
const fetchedPageSchema: z.ZodType<HeadlessFetchResult> = z.object({
  ok: z.boolean(),
  url: z.string().optional(),
  title: z.string().optional(),
  bodyText: z.string().optional(),
  elements: z.string().optional(),
  isSecurityBlocked: z.boolean().optional(),
  needsFullBrowser: z.boolean().optional(),
  error: z.string().optional(),
});

export function createHeadlessFields(): HeadlessFields {
  return { lastHeadlessSnapshot: null };
}

/**
 * The methods share the agent's `lastHeadlessSnapshot`, which a successful fetch replaces whole.
 */
export function makeHeadlessMethods(agent: WritableAgent<HeadlessFields>): HeadlessMethods {
  return {
    shouldUseHeadlessBrowser: (action) => canReadInBackground(agent, action),

    async runHeadlessBrowser(input, signal) {
      const address = addressFor(input.trim());
      // Comes before the fetch and the escalation, so a refused address reaches neither. All three
      // flags are then false.
      const refusal = checkNavigationBlocklist(address);
      if (refusal) return { usedHeadless: false, escalatedToFull: false, isOpened: false, snapshot: `🚫 ${refusal}` };
      agent.showWork({ status: `👻 Fast Headless Browser fetching ${address}...` });
      const page = await fetchPage(address, signal);
      // A cancelled fetch comes back as a mere failure. Without this line it would look like a
      // page that needs the full browser, and a window would open.
      signal.throwIfAborted();
      if (isUsable(page)) {
        const url = page.url || address;
        const { title = "", bodyText = "", elements = "" } = page;
        agent.setCurrentPage({ url, title: title || address });
        // A page that is open stays in its tab.
        const isTabEmpty = !agent.tabs.find(({ id }) => id === agent.activeTabId)?.url;
        // The title is read back from the agent here and in the snapshot, so that both carry what
        // it holds after `setCurrentPage`.
        if (isTabEmpty) agent.syncActiveTabMetadata(url, agent.currentTitle);
        agent.lastHeadlessSnapshot = { url, title: agent.currentTitle, bodyText, elements, timestamp: Date.now() };
        writtenAddressesIn(`${elements}\n${bodyText}`).forEach(agent.registerDiscoveredUrl);
        agent.emit();
        return { usedHeadless: true, escalatedToFull: false, isOpened: true, snapshot: describeFetchedPage(agent.lastHeadlessSnapshot) };
      }
      // Reached when the fetch failed, was blocked, asked for a full browser or brought too little
      // text.
      agent.showWork({ status: `🖥️ Escalating from Headless -> Full Browser for ${address}...` });
      await agent.ensureScreenVisible();
      // As it was written: without a scheme, the site may be one that has only http.
      const isWritten = parseAddress(input)?.href === address;
      const opened = await agent.navigateToUrl(isWritten ? input : address, { signal });
      signal.throwIfAborted();
      const note = "[Auto-Escalated from Fast Headless -> Full Visible Browser because site required full interactive rendering]";
      // A failed navigation is not thrown but told to the model in place of a reading, with
      // `isOpened` false.
      const reading = opened.ok ? await agent.readPageSnapshot() : `❌ ${address} could not be opened: ${opened.error}`;
      return { usedHeadless: false, escalatedToFull: true, isOpened: opened.ok, snapshot: `${note}\n${reading}` };
    },
  };
}

function addressFor(input: string): string {
  if (/^https?:\/\//i.test(input)) return input;
  const isLocal = /^(?:localhost|127\.0\.0\.1|\[::1\])/i.test(input);
  const isAddress = !/\s/.test(input) && (input.includes(".") || isLocal);
  const address = isAddress && parseAddress(`${isLocal ? "http" : "https"}://${input}`);
  return address ? address.href : plainSearchAddress(input);
}

/**
 * Tries the shell first and the bridge second. If neither succeeds, the bridge's answer is
 * preferred, then the shell's with its error, then a bare failure.
 */
async function fetchPage(address: string, signal: AbortSignal): Promise<HeadlessFetchResult> {
  // Without a shell, or one lacking this method, the chain gives undefined. A rejection is turned
  // into a failed result, so that the bridge still gets its turn.
  const fetched = await getShellBridge()?.headlessFetchPage?.(address).catch((error: unknown) => {
    return { ok: false, error: reasonOf(error, "Headless IPC failed") };
  });
  // A blocked page with `ok` set returns here as well: the bridge isn't asked for it, and
  // `isUsable` turns it down.
  if (fetched?.ok || signal.aborted) return fetched ?? { ok: false };
  return (await fetchOverBridge(address, signal)) ?? fetched ?? { ok: false };
}

async function fetchOverBridge(address: string, signal: AbortSignal): Promise<HeadlessFetchResult | null> {
  // Slashes at the end are cut, so that the path joins on without doubling them.
  const base = (currentSettings.getState().remoteBridgeUrl || localBridge).replace(/\/+$/, "");
  const answer = await request(base + headlessFetchPath, {
    method: "POST",
    headers: { "content-type": "application/json", ...headersForHome(base) },
    body: JSON.stringify({ url: address }),
    signal, firstByteMs: bridgeLimitMs, via: "host", isOwnersAddress: true,
  });
  // An error status, a body that isn't JSON and an unexpected shape all end as null, which lets
  // `fetchPage` fall back on the shell's result.
  return answer.ok ? (fetchedPageSchema.safeParse(await answer.response.json().catch(() => null)).data ?? null) : null;
}

/**
 * Decides between cached reading and escalation. Outer white space doesn't count, and a text of
 * exactly 40 characters is still too short.
 */
function isUsable({ ok, isSecurityBlocked, needsFullBrowser, bodyText = "" }: HeadlessFetchResult): boolean {
  return ok && !isSecurityBlocked && !needsFullBrowser && bodyText.trim().length > shortestText;
}
