import { isPairedPhone } from "#models/home-base/home-base-pairing.ts";
import { BrandConfig } from "#settings/brand-config.ts";
import { ProviderCatalog } from "#settings/provider-catalog.ts";
import { plainSettings } from "./plain/plain-settings.ts";

export type SettingsTabId = "models" | "local_brain" | "assistant" | "voice" | "learning" | "coding" | "devices" | "business" | "security" | "support" | "developer";

export interface SettingsIndexEntry {
  /** The tab that the entry opens. */
  tabId: SettingsTabId;
  label: string;
  /** All others show only while the developer switch is on. */
  group: "primary" | "developer";
  /** In lower case. */
  keywords: readonly string[];
}

const entries: readonly SettingsIndexEntry[] = [
  {
    tabId: "models",
    label: "Models and keys",
    group: "primary",
    keywords: [
      ...Object.values(ProviderCatalog).map(({ name }) => name.toLowerCase()),
      "api key", "vault", "provider", "byok", "cloud teacher", "price", "cost", "credit", "address", "connection test", "lm studio",
    ],
  },
  {
    tabId: "local_brain",
    label: "Local brain",
    group: "primary",
    keywords: ["ollama", "offline", "gpu", "graphics card", "download a model", "llama.cpp", "sparse", "gemma", "qwen"],
  },
  { tabId: "assistant", label: BrandConfig.assistantName, group: "primary", keywords: ["browser", "personality", "persona"] },
  {
    tabId: "voice",
    label: "Voice",
    group: "primary",
    keywords: ["speak", "speech", "read aloud", "noise", "mute", "silent", "sound", "microphone", "listen", "dictate", "elevenlabs", "f5-tts", "voiceprint"],
  },
  { tabId: "devices", label: "Devices", group: "primary", keywords: ["phone", "tablet", "laptop", "other computer", "remote", "connect a device", "watch", "television", "tv", "lights", "heating", "home assistant", "pin", "qr code", "away from home", "new version", "install as an app", "another browser", "address", "lite mode", "animations", "motion", "blur", "slow"] },
  { tabId: "business", label: "Business", group: "primary", keywords: ["connected services", "api key", "stripe", "crm", "crew rate", "payroll", "jobber", "telephone", "receptionist", "greeting", "calls", "sms", "forwarding", "webhook", "orders", "website chat", "visitors"] },
  { tabId: "security", label: "Privacy", group: "primary", keywords: ["security", "cloud", "recovery kit", "passphrase", "backup", "audit log", "regulated", "financial", "payroll", "tax"] },
  { tabId: "learning", label: "Learning", group: "primary", keywords: ["lessons", "forget", "learned", "memory", "skills", "rules", "websites"] },
  { tabId: "coding", label: "Coding programs", group: "primary", keywords: ["qa", "director", "mcp", "claude code", "cursor", "connect"] },
  { tabId: "support", label: "Support", group: "primary", keywords: ["help", "ticket", "feature request", "bug"] },
  { tabId: "developer", label: "Developer tools", group: "developer", keywords: ["advanced", "network", "knowledge exchange", "sharing", "test server", "localhost", "live"] },
];

/** One entry for each tab, in the tabs' order. */
export const settingsIndex = entries.map((entry) => {
  const rows = plainSettings.filter(({ tab }) => tab === entry.tabId);
  return { ...entry, keywords: [...entry.keywords, ...rows.map(({ label }) => label.toLowerCase())] };
});

/** All else is set at the computer that works for a phone. */
const phoneTabs: readonly SettingsTabId[] = ["voice", "devices"];

export function shownTabs(isDeveloper: boolean): SettingsIndexEntry[] {
  if (isPairedPhone()) return settingsIndex.filter(({ tabId }) => phoneTabs.includes(tabId));
  return settingsIndex.filter(({ group }) => isDeveloper || group === "primary");
}

export function findSettings(text: string, isDeveloper: boolean): SettingsIndexEntry[] {
  const wanted = text.trim().toLowerCase();
  if (!wanted) return [];
  return shownTabs(isDeveloper).filter(({ label, keywords }) =>
    [label.toLowerCase(), ...keywords].some((word) => word.includes(wanted)));
}
