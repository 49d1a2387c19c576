/*
 * Describes the page in front for signing in: its address, a readable site name, the email it
 * shows and whether it asks for a password or a code. The signs are read inside the page, while
 * the name is worked out here from the title, with the button texts helping to strip it.
 */
import { extractRegistrableDomain } from "#common/net/registrable-domain.ts";
import type { DockedBrowserAgent } from "../core/contract.ts";
import { callInPage } from "../page/script-methods.ts";
import { readAuthSigns, type AuthSigns } from "./read-auth-signs.ts";
import type { PageAuthContext } from "./sign-in-contract.ts";

const longestName = 42;
/**
 * "Tea Shop | Log in to continue" becomes "Tea Shop": everything from the separator on goes.
 */
const titleTail = /\s*(?:[-–—|•·»]|::)\s*(?:welcome\b|log ?in|sign ?in|google chrome|facebook|dashboard)[\s\S]*$/i;
const titleLead = /^(?:log|sign) ?[io]n(?: (?:at|into|on|to) |\s*(?:[-–—|•·»]|::)\s*|$)/i;
const partsOfTitle = /\s+[-–—|•·»]\s+|\s*::\s*/;
const noSigns: AuthSigns = { hasPasswordInput: false, has2faPrompt: false, email: "", buttons: [] };

export async function detectAuthContext(agent: DockedBrowserAgent): Promise<PageAuthContext> {
  const address = agent.currentUrl.trim();
  const read = await callInPage(agent, readAuthSigns, []);
  // If the page can't be read, the empty signs stand in, and the name still comes from title and
  // address.
  const { email, buttons, ...signs } = (read.ok && read.value) || noSigns;
  const siteName = nameSite(address, agent.currentTitle, buttons);
  const url = /^https?:\/\//i.test(address) ? `${URL.parse(address)?.origin ?? address}/` : address;
  return { url, siteName, email: email.includes("@") ? email : "", ...signs };
}

/** In any language, "Inloggen | Moneybird" has a button "Inloggen", which is no part of the name. */
export function nameSite(address: string, title: string, buttons: readonly string[] = []): string {
  const domain = extractRegistrableDomain(address);
  if (domain === "google.com") return "Google Account";
  const parts = title.replace(titleTail, "").replace(titleLead, "").trim().split(partsOfTitle);
  const pressed = new Set(buttons.map((text) => text.toLowerCase()));
  // Repeated parts are joined once. A title of just "Sign in" leaves nothing, so the domain is
  // used.
  const name = [...new Set(parts)].filter((part) => !pressed.has(part.toLowerCase())).join(" - ").slice(0, longestName);
  return name || domain || "Website Login";
}
