import type { AppSettings } from "#settings/app-settings.ts";
import { BrandConfig } from "#settings/brand-config.ts";
import type { SettingsTabId } from "../settings-index.ts";

type Control =
  | { kind: "switch"; isOn(settings: AppSettings): boolean; change(isOn: boolean): Partial<AppSettings> }
  | { kind: "text"; placeholder: string; text(settings: AppSettings): string; change(text: string): Partial<AppSettings> }
  | { kind: "number"; min: number; max: number; step: number; number(settings: AppSettings): number; change(value: number): Partial<AppSettings> };

export interface PlainSetting {
  tab: SettingsTabId;
  label: string;
  hint: string;
  control: Control;
}

const { assistantName } = BrandConfig;

/** What the owner can change and no screen of its own is about. Add a row once something reads the field. */
export const plainSettings: readonly PlainSetting[] = [
  {
    tab: "models",
    label: "Show the spending",
    hint: "What your chats have cost since the start, above the chat.",
    control: {
      kind: "switch",
      isOn: ({ showTokenBurnPill = false }) => showTokenBurnPill,
      change: (showTokenBurnPill) => ({ showTokenBurnPill }),
    },
  },
  {
    tab: "assistant",
    label: "Your name",
    hint: `How ${assistantName} addresses you.`,
    control: {
      kind: "text",
      placeholder: "Friend",
      text: ({ ownerName = "" }) => ownerName,
      change: (ownerName) => ({ ownerName }),
    },
  },
  {
    tab: "assistant",
    label: "Look pages up in the background",
    hint: "Quick look-ups no longer open in the docked browser. Pages that need a sign-in still do.",
    control: {
      kind: "switch",
      isOn: ({ allowHeadlessBackgroundBrowser }) => allowHeadlessBackgroundBrowser,
      change: (isOn) => ({ allowHeadlessBackgroundBrowser: isOn, browserLaunchMode: isOn ? "smart_auto" : "always_full" }),
    },
  },
  {
    tab: "security",
    label: "Local models only",
    hint: "Nothing you write goes to a model in the cloud. Chats then need a model on this computer.",
    control: {
      kind: "switch",
      isOn: ({ strictLocalOnlyMode = false }) => strictLocalOnlyMode,
      change: (strictLocalOnlyMode) => ({ strictLocalOnlyMode }),
    },
  },
  {
    tab: "developer",
    label: "Longest reply of Claude, in tokens",
    hint: "A reply that reaches it is cut off.",
    control: {
      kind: "number",
      min: 1024,
      max: 64_000,
      step: 1024,
      number: ({ maxTokens = 4096 }) => maxTokens,
      change: (maxTokens) => ({ maxTokens }),
    },
  },
  {
    tab: "developer",
    label: "Address that network tests measure to",
    hint: "A name or an IP address that answers pings.",
    control: {
      kind: "text",
      placeholder: "1.1.1.1",
      text: ({ networkProbeAddress = "" }) => networkProbeAddress,
      change: (networkProbeAddress) => ({ networkProbeAddress }),
    },
  },
  {
    tab: "developer",
    label: "Bridge that reads pages in the background",
    hint: "For a studio on another computer. Leave it empty to use this one.",
    control: {
      kind: "text",
      placeholder: "http://127.0.0.1:47821",
      text: ({ remoteBridgeUrl = "" }) => remoteBridgeUrl,
      change: (remoteBridgeUrl) => ({ remoteBridgeUrl }),
    },
  },
];
