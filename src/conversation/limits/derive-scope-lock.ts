import { bareOrder } from "#common/guards/owner/plain-words.ts";
import { hostOf, parseWebAddress } from "#common/net/address.ts";
import { searchHomeAddress } from "#common/net/web-search.ts";
import { phrasePattern } from "#common/text/phrase-pattern.ts";
import { impliesWebSearchIntent, isOutsideAdvisorReviewRequest } from "../intent/request-cues.ts";
import { inferLeaseOriginsFromText, originKeyOf } from "./lease-origins.ts";
import { findBorder } from "./owners-border.ts";
import type { ScopeLock } from "./url-scope-lock.ts";

/** "Add a messenger to my website" means none of his own. */
const messageWords = phrasePattern("(?<!\\b(?:an?|like|our|signal|telegram|whatsapp) )messenger", "facebook messages", "videos in the (?:chat|thread|messenger)");
/** What follows them tells where they are: "my messages in Outlook", "my messages table". */
const ownMessages = /\bmy messages(?=\s*(?:$|[^\s\p{L}\p{N}]|and\b))/iu;
const thisThread = phrasePattern("this (?:chat|thread)");
/** "What did Ana say?", "Find the message about the roof", but not "Check my calendar", "Create an invoice and send it" or "Write a post" */
const messageTalk = phrasePattern(
  "(?:did|does|has|have) \\w+ (?:already )?(?:answer|ask|reply|say|send|want|write)", "sa(?:id|ys)", "wrote", "written", "sent", "shared", "answered", "replied",
  "messages?", "chats?", "threads?", "conversations?", "repl(?:y|ies)", "reels?",
);
const messageOrder = /^(?:answer|ask|forward|respond|say|send|tell(?! (?:me|us)\b)|text|thank|write(?! (?:an?|down|my|our|some|the|up)\b))\b/i;
const mail = phrasePattern("e-?mails?", "mails?", "sms");

export const messagesLabel = "facebook.com/messages/*";
const messageHosts = ["facebook.com", "www.facebook.com", "m.facebook.com", "web.facebook.com", "messenger.com", "www.messenger.com"];
const messageSites = new Set(messageHosts.map(originKeyOf));
/** What a thread links to at its sister site. */
const sharedVideo = phrasePattern("reels?", "videos?", "links?");
const posting = phrasePattern("post", "publish", "upload");
const otherFacebook = phrasePattern(
  "(?:facebook|fb) (?:account|ads?|event|group|page|profile|settings|shop|wall)s?", "marketplace", "(?:post|publish|share)(?: \\S+){0,8} (?:at|on|to) (?:(?:my|our|the) )?(?:facebook|fb)",
);

const parseOpenPage = (address: string) => (/^\s*https?:\/\//i.test(address) ? parseWebAddress(address) : null);

/** The border that the owner's words draw around the docked browser, or null. */
export function deriveScopeLockFromPrompt(prompt: string, currentUrl: string): ScopeLock | null {
  const page = parseOpenPage(currentUrl);
  if (isAboutMessages(prompt, page)) return lockToMessages(page);
  const staysOn = findBorder(prompt);
  return staysOn && lockToOpenPage(currentUrl, staysOn);
}

/** The border around a page that the owner had before him: its whole site, or the section that it belongs to. Null where it is none of the web. */
export function lockToOpenPage(address: string, staysOn: "site" | "page"): ScopeLock | null {
  const page = parseOpenPage(address);
  if (!page) return null;
  const section = staysOn === "page" ? page.pathname.split("/")[1] : "";
  const host = hostOf(page);
  // Many shops have a server of its own for signing in, and one for paying.
  const root = (!section && originKeyOf(page.href)) || host.replace(/^(?:www|m|web|mobile|touch)\./, "");
  return {
    enabled: true,
    label: section ? `${root}/${section}/*` : `${root}/*`,
    allowedHosts: [...new Set([root, `www.${root}`, host])],
    allowedPathPrefixes: section ? [`/${section}`] : [],
    allowCompanionVideoRoutes: /facebook\.com|instagram\.com/.test(root),
    pinnedReturnUrl: page.href,
    sourceReason: "Explicit user stay-on-site lock",
  };
}

function isAboutMessages(prompt: string, page: URL | null): boolean {
  if (leadsFromMessages(prompt)) return false;
  if (page && (/^(?:www\.)?messenger\.com$/.test(hostOf(page)) || isMessagesSection(page))) return true;
  const isMessageSite = page !== null && messageHosts.includes(hostOf(page));
  // Other sites have messages as well, and an app that is being built may have a messenger.
  if (messageWords.test(prompt) || ownMessages.test(prompt)) return page === null || isMessageSite || page.href === searchHomeAddress;
  // Anywhere else, these words mean the chat with the studio.
  return isMessageSite && thisThread.test(prompt);
}

/** "Make the invoice in Jobber" and "Check my calendar" are about other places, whatever is in front. */
export function leadsFromMessages(prompt: string): boolean {
  const named = inferLeaseOriginsFromText(prompt);
  const isLinkedTo = (site: string) => messageSites.has(site) || (site === "instagram.com" && sharedVideo.test(prompt) && !posting.test(prompt));
  if (named.length > 0) return otherFacebook.test(prompt) || !named.every(isLinkedTo);
  if (messageWords.test(prompt)) return false;
  const isAboutMessages = (messageTalk.test(prompt) || messageOrder.test(bareOrder(prompt))) && !mail.test(prompt);
  return !isAboutMessages || isOutsideAdvisorReviewRequest(prompt) || impliesWebSearchIntent({ userPrompt: prompt, assistantReplyText: "" });
}

function isMessagesSection(page: URL): boolean {
  return /^(?:(?:www|m|web)\.)?facebook\.com$/.test(hostOf(page)) && /^\/messages(?:\/|$)/.test(page.pathname);
}

function lockToMessages(page: URL | null): ScopeLock {
  return {
    enabled: true,
    label: messagesLabel,
    allowedHosts: [...messageHosts],
    // The last two are the threads on Messenger's own site.
    allowedPathPrefixes: ["/messages", "/login", "/checkpoint", "/two_step_verification", "/t/", "/e2ee/t/"],
    allowCompanionVideoRoutes: true,
    // His messages may only have been open still when he asked for a change in his own app.
    allowsOwnApps: true,
    pinnedReturnUrl: page && isMessagesSection(page) ? page.href : "https://www.facebook.com/messages",
    sourceReason: "Locked to Personal Messenger thread + Companion Reels",
  };
}
