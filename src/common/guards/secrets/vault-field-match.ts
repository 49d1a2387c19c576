/*
 * Decides whether a vault key may go into the chosen field, going from the surest evidence to the
 * vaguest: entry type, exact kind of key, service, purpose, and last the tab and section in view.
 * A step either settles the matter or leaves it to the next, so their order is part of the rule,
 * and what no step refuses is a match. Refusals carry a text that says what to do instead.
 */
import { classifyKeyKind, type KeyKind } from "./key-kind.ts";
import { classifyServiceFromText, type ServiceClassification } from "./service-classification.ts";

interface KeyAndField {
  vaultEntryType: string;
  vaultSiteName: string;
  vaultUrl: string;
  vaultNotes: string;
  targetLabel: string;
  activeSubTabs: readonly string[];
  visibleSectionContext: string;
}

type KeyFieldMatch = { matched: true } | { matched: false; reason: string };

/** Whether a key of the vault may be filled into a field that the model has named. */
export function matchVaultKeyToTargetField(facts: KeyAndField): KeyFieldMatch {
  const { vaultSiteName, targetLabel } = facts;
  if (facts.vaultEntryType.trim().toLowerCase() === "login") {
    return mismatch(`Blocked blind API key injection: Vault record "${vaultSiteName || "website login"}" has entryType="login" (website login password), NOT an API key or secret token. Never inject a login password into an API key input — copy or generate the real key on the third-party provider portal first.`);
  }
  const vaultText = [vaultSiteName, facts.vaultUrl, facts.vaultNotes].join(" ");
  const vaultKind = classifyKeyKind(vaultText);
  const targetKind = classifyKeyKind(targetLabel);
  // Equal kinds settle it, whatever tab is open. Kinds that differ without excluding each other go
  // on: a maps browser key for a "Google Maps Platform" field passes below, as both belong to
  // google_maps.
  if (vaultKind && vaultKind === targetKind) return { matched: true };
  if (vaultKind && targetKind && areExclusive(vaultKind, targetKind)) {
    return mismatch(`Field/Key mismatch (sub-product): Vault handle "${vaultSiteName || vaultKind}" (${vaultKind}) must NOT be injected into "${targetLabel}" (${targetKind}).${hintFor(vaultKind, targetKind)}`);
  }

  const vault = classifyServiceFromText(vaultText);
  // Nothing is known about this key, so there is nothing that could contradict the field.
  if (!vault.serviceId && vault.categories.size === 0) return { matched: true };
  const vaultName = vaultSiteName || vault.serviceId;
  const target = classifyServiceFromText(targetLabel);
  const tabText = facts.activeSubTabs.join(" ");
  const tabs = classifyServiceFromText(tabText);
  // Judged together with the tabs: "Auth" alone says nothing about e-mail, but "Auth SMTP
  // settings" does.
  const section = classifyServiceFromText(`${tabText} ${facts.visibleSectionContext}`);
  if (vault.serviceId && target.serviceId && vault.serviceId !== target.serviceId) {
    return mismatch(`Field/Key mismatch: Vault handle "${vaultName}" (${vault.serviceId}) does NOT match target field "${targetLabel}" (${target.serviceId}). Verify you are on the right tab and select the matching [#ID] input field.`);
  }
  if (sharesCategory(vault, target)) return { matched: true };
  if (isElsewhere(vault, tabs)) {
    return mismatch(`Tab mismatch: Active tab is "${tabText}", which does not match "${vaultName}". Switch to the matching settings tab before injecting this key.`);
  }
  // A label that names a service outranks the section around it, so only a vague one such as "Key"
  // is tested here.
  if (!target.serviceId && vault.serviceId && isElsewhere(vault, section)) {
    return mismatch(`Section mismatch: Visible section does not match "${vaultName}". Navigate or switch to the corresponding integration section first.`);
  }
  return { matched: true };
}

function mismatch(reason: string): KeyFieldMatch {
  return { matched: false, reason };
}

/**
 * The general maps kind is paired with neither browser nor server, because it only means that the
 * text didn't say which.
 */
const exclusivePairs: readonly (readonly [KeyKind, KeyKind])[] = [
  ["google_maps_browser", "google_maps_server"],
  ["turnstile_site", "turnstile_secret"],
  ["gemini_ai_studio", "google_maps_browser"],
  ["gemini_ai_studio", "google_maps_server"],
  ["gemini_ai_studio", "google_maps_platform"],
];

function areExclusive(one: KeyKind, other: KeyKind): boolean {
  // Works in either order, but two equal kinds would count as exclusive too. The caller has to
  // deal with equality first.
  return exclusivePairs.some((pair) => pair.includes(one) && pair.includes(other));
}

function hintFor(vaultKind: KeyKind, targetKind: KeyKind): string {
  const scrollDown = '<vyra_action>{"tool":"scroll","direction":"down"}</vyra_action>';
  // The special hints go one way only. A server key for a browser field gets the general one.
  if (vaultKind === "google_maps_browser" && targetKind === "google_maps_server") {
    return ` Call ${scrollDown} inside "Property Profiles & GIS" to reveal "Public Browser Keys" -> "Interactive 360° Panorama & Fleet Map Browser Key" instead of trying Server Maps & Geocode Key.`;
  }
  if (vaultKind === "turnstile_site" && targetKind === "turnstile_secret") {
    return ` Call ${scrollDown} to reveal "Public Browser Keys" -> "Zizedar Ezu Turnstile Site Key".`;
  }
  return " Select the exact matching key field.";
}

function sharesCategory(one: ServiceClassification, other: ServiceClassification): boolean {
  return [...one.categories].some((category) => other.categories.has(category));
}

/** A place that is about something, and not about this. Where an app is deployed, or signs people in, it takes keys of all services. */
function isElsewhere(vault: ServiceClassification, place: ServiceClassification): boolean {
  // Also true for a place without categories, so an unknown tab refuses nothing. One that names
  // billing besides deployment is about billing.
  const isAboutApp = [...place.categories].every((category) => category === "cloud_auth_git");
  return vault.categories.size > 0 && !isAboutApp && !sharesCategory(vault, place);
}
