/*
 * Lists the settings tabs with the words that lead to them, and answers which tabs are shown and
 * which fit a search. The index is built once when the module loads, from the fixed entries and
 * the labels of the plain settings. shownTabs narrows it for a paired phone or by the developer
 * switch. findSettings searches only what shownTabs returns, so a hidden tab can't be found.
 */
import { saysWord } from "#common/text/word-forms.ts";
import { isPairedPhone } from "#models/home-base/home-base-pairing.ts";
import { BrandConfig } from "#settings/brand-config.ts";
import { ProviderCatalog } from "#settings/provider-catalog.ts";
import { plainSettings } from "./plain/plain-settings.ts";

export type SettingsTabId = "models" | "local_brain" | "assistant" | "voice" | "learning" | "coding" | "devices" | "business" | "security" | "support" | "developer";

export interface SettingsIndexEntry {
  /** The tab that the entry opens. */
  tabId: SettingsTabId;
  /**
   * Can be written with capitals, since the search makes it small before comparing.
   */
  label: string;
  /** All others show only while the developer switch is on. */
  group: "primary" | "developer";
  /** In lower case. */
  keywords: readonly string[];
}

/**
 * The order here is the order of the tabs and of the search results. The search doesn't change the
 * case of keywords, so one with a capital would never match.
 */
const entries: readonly SettingsIndexEntry[] = [
  {
    tabId: "models",
    label: "Models and keys",
    group: "primary",
    keywords: [
      ...Object.values(ProviderCatalog).map(({ name }) => name.toLowerCase()),
      "chatgpt", "open ai", "anthropic", "who answers", "api keys", "apikeys", "vault", "active provider", "byok", "cloud teacher", "address and prices", "cost", "credit", "connection test", "lm studio",
    ],
  },
  {
    tabId: "local_brain",
    label: "Local brain",
    group: "primary",
    keywords: [
      "ollama", "local models", "offline", "gpu", "graphics card", "hardware", "this computer", "download a model", "installed models", "more models",
      "role", "llama.cpp", "engine for sparse models", "gemma", "qwen",
    ],
  },
  { tabId: "assistant", label: BrandConfig.assistantName, group: "primary", keywords: ["browser", "personality", "custom personas"] },
  {
    tabId: "voice",
    label: "Voice",
    group: "primary",
    keywords: [
      "speaking", "speech recognition", "language", "speed", "verbosity", "read aloud", "noise", "mute", "silent", "sound", "microphone", "listening", "dictate",
      "elevenlabs", "f5-tts", "kokoro", "bot voices", "only your voice", "voiceprint", "nfc tags",
    ],
  },
  { tabId: "devices", label: "Devices", group: "primary", keywords: ["your phone and other devices", "mobile", "iphone", "android", "tablet", "laptop", "your other computers", "remote", "connect a device", "watches", "television", "tv", "lights", "heating", "locks", "smart home", "home assistant", "pin", "qr code", "away from home", "new version", "updates", "install as an app", "another browser", "address", "lite mode", "animations", "motion", "blur", "slow"] },
  { tabId: "business", label: "Business", group: "primary", keywords: ["connected services", "api keys", "stripe", "square", "hubspot", "github", "cloudflare", "twilio", "telnyx", "crm", "crew rate", "payroll", "jobber", "telephone", "phone number", "receptionist", "greeting", "calls", "sms", "text messages", "forwarding", "webhook", "orders", "messages from services", "chat on your website", "website chat", "widget", "visitors", "field-service", "field service"] },
  { tabId: "security", label: "Privacy", group: "primary", keywords: ["security", "cloud", "recovery kit", "passphrase", "saved passwords", "chats, bots and settings", "saved chats", "new computer", "backup", "export", "import", "restore", "audit log", "regulated data", "financial", "payroll", "tax"] },
  { tabId: "learning", label: "Learning", group: "primary", keywords: ["lessons", "forget", "learned", "memory", "skills", "your rules for websites"] },
  { tabId: "coding", label: "Coding programs", group: "primary", keywords: ["qa", "director", "mcp", "claude code", "cursor", "connected programs"] },
  { tabId: "support", label: "Support", group: "primary", keywords: ["help", "contact", "feedback", "support tickets", "feature requests", "bug"] },
  { tabId: "developer", label: "Developer tools", group: "developer", keywords: ["advanced", "network", "knowledge exchange", "sharing", "test server", "servers of your apps", "localhost", "live"] },
];

/** One entry for each tab, in the tabs' order. */
export const settingsIndex = entries.map((entry) => {
  // The labels of a tab's plain settings become keywords, so a new plain setting can be found
  // without an entry above.
  const rows = plainSettings.filter(({ tab }) => tab === entry.tabId);
  return { ...entry, keywords: [...entry.keywords, ...rows.map(({ label }) => label.toLowerCase())] };
});

/** All else is set at the computer that works for a phone. */
const phoneTabs: readonly SettingsTabId[] = ["voice", "devices"];

export function shownTabs(isDeveloper: boolean): SettingsIndexEntry[] {
  // This comes before the developer switch, which therefore changes nothing on a paired phone.
  if (isPairedPhone()) return settingsIndex.filter(({ tabId }) => phoneTabs.includes(tabId));
  return settingsIndex.filter(({ group }) => isDeveloper || group === "primary");
}

export function findSettings(text: string, isDeveloper: boolean): SettingsIndexEntry[] {
  // "API-key" becomes "api" and "key". The filter drops the empty pieces that spaces at either end
  // leave behind.
  const words = text.toLowerCase().split(/[\s-]+/).filter(Boolean);
  // Without this, blank text would find every shown tab, because every is true for an empty list.
  if (words.length === 0) return [];
  const tabs = shownTabs(isDeveloper).map((tab) => ({ tab, names: [tab.label.toLowerCase(), ...tab.keywords] }));
  // The strict search wants all words inside one name, in any order and also as parts of words.
  // "phone number" fits the business keyword of that name; "iphone" among the devices has the
  // first word but not the second.
  const together = tabs.filter(({ names }) => names.some((name) => words.every((word) => name.includes(word))));
  // Only when no tab passes the strict search may the words be spread over several names of a tab,
  // as "voice" in a label and "microphone" in a keyword. Here saysWord can also accept a word that
  // no name contains literally. Each word must still be met within the same tab.
  const found = together.length > 0 ? together : tabs.filter(({ names }) => words.every((word) => names.some((name) => name.includes(word) || saysWord(name, word))));
  // The names served the comparison alone; callers get the entries themselves, still in the
  // index's order.
  return found.map(({ tab }) => tab);
}
