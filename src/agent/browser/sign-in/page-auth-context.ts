import { extractRegistrableDomain } from "#common/net/registrable-domain.ts";
import type { DockedBrowserAgent } from "../core/contract.ts";
import { callInPage } from "../page/script-methods.ts";
import { readAuthSigns, type AuthSigns } from "./read-auth-signs.ts";
import type { PageAuthContext } from "./sign-in-contract.ts";

const longestName = 42;
const titleTail = /\s*(?:[-–—|•·»]|::)\s*(?:welcome\b|log ?in|sign ?in|google chrome|facebook|dashboard)[\s\S]*$/i;
const titleLead = /^(?:log|sign) ?[io]n(?: (?:at|into|on|to) |\s*(?:[-–—|•·»]|::)\s*)/i;
const noSigns: AuthSigns = { hasPasswordInput: false, has2faPrompt: false, email: "" };

export async function detectAuthContext(agent: DockedBrowserAgent): Promise<PageAuthContext> {
  const address = agent.currentUrl.trim();
  const siteName = nameSite(address, agent.currentTitle);
  const read = await callInPage(agent, readAuthSigns, []);
  const { email, ...signs } = (read.ok && read.value) || noSigns;
  const url = /^https?:\/\//i.test(address) ? `${URL.parse(address)?.origin ?? address}/` : address;
  return { url, siteName, email: email.includes("@") ? email : "", ...signs };
}

export function nameSite(address: string, title: string): string {
  const domain = extractRegistrableDomain(address);
  if (domain === "google.com") return "Google Account";
  const name = (title || domain || "Website Login").replace(titleTail, "").replace(titleLead, "").trim().slice(0, longestName);
  return name || domain || "Website Login";
}
