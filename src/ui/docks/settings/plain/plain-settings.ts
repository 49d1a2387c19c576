/*
 * Lists, as plain data, the settings that need no more than one control each, with their tab,
 * wording and field. The types tie each kind of control to fields that can hold its value, so a
 * wrong pairing fails to compile. PlainSettings picks rows by `tab`, `isFirst` and `isOfUse`,
 * shows `usual` where a choice or number has nothing stored, and sends typed text through
 * `complete` before saving it. Rows appear in the order in which they stand here.
 */
import { siteNamed } from "#common/net/address.ts";
import type { AppSettings } from "#settings/app-settings.ts";
import { BrandConfig } from "#settings/brand-config.ts";
import { withProtocol } from "#settings/provider-address.ts";
import { ProviderCatalog } from "#settings/provider-catalog.ts";
import type { SettingsTabId } from "../settings-index.ts";

/**
 * Gives the names of all settings that accept any Value. Each name maps to itself if Value fits
 * its type and to never otherwise, and the lookup at the end joins what is left into a union. So
 * `showTokenBurnPill` is in FieldOf<boolean>, while a field limited to certain words isn't in
 * FieldOf<string>, as not every string fits it. Without `-?`, optional settings would bring
 * undefined into the union.
 */
type FieldOf<Value> = { [Name in keyof AppSettings]-?: Value extends AppSettings[Name] ? Name : never }[keyof AppSettings];

/**
 * Told apart by `kind`: once that is checked, PlainRow can read what belongs to this control
 * alone, such as `min` of a number or `options` of a choice. A new kind needs a branch of its own
 * there, because whatever is not a switch, text, secret or choice is drawn as a number.
 */
type Control =
  | { kind: "switch"; field: FieldOf<boolean> }
  | {
      kind: "text";
      field: FieldOf<string>;
      /**
       * Passed on to the input and not saved in place of an empty text, so whatever reads the
       * field has to cope with an empty string.
       */
      placeholder: string;
      /** Makes a whole address of what people type of one. */
      complete?: (typed: string) => string;
    }
  | { kind: "secret"; field: FieldOf<string> }
  | {
      /**
       * PlainRow treats a stored empty string like nothing stored and shows `usual`. An empty
       * string therefore can't serve as the value of an option.
       */
      kind: "choice";
      /**
       * FieldOf<string> takes only fields that accept any string. One that is limited to certain
       * values has to be named here by itself, and its options must then keep to those values,
       * since they are plain strings to the compiler.
       */
      field: FieldOf<string> | "directorQaMode";
      /** What holds while nothing is stored. */
      usual: string;
      /**
       * In each choice below, `usual` is the value of one of the options, so the control has
       * something to show from the start. A new row should keep to that.
       */
      options: readonly { value: string; label: string; hint?: string }[];
      /** What was chosen for the option before, and fits no other. */
      resets?: FieldOf<string>;
    }
  | { kind: "number"; field: FieldOf<number>; usual: number; min: number; max: number; step: number };

export type PlainSetting = Control & {
  /**
   * Decides together with `isFirst` where a row turns up. Both “Local models only” and “Key of
   * sealed bots” are in the security tab, but the former is drawn only by a PlainSettings with
   * `isFirst`, the latter only by one without.
   */
  tab: SettingsTabId;
  /**
   * Also the React key of the row, so two rows that are shown together need different labels.
   */
  label: string;
  hint: string;
  /** Above the tab's sections: most come for it. */
  isFirst?: boolean;
  /** Whether it says anything beside the other settings. */
  isOfUse?: (settings: AppSettings) => boolean;
};

const { assistantName } = BrandConfig;

/** Where the owner meets what a tab of the dock keeps anyway. */
function placeOfNew(dockTab: "Plans" | "Reviews", field: FieldOf<string>): PlainSetting {
  // “Plans” gives the label “Show new plans in” and three options. “Reviews” gets a fourth one,
  // for warnings; for plans the spread of an empty array adds nothing.
  return {
    tab: "assistant",
    label: `Show new ${dockTab.toLowerCase()} in`,
    hint: `You always find them in the dock, under ${dockTab}.`,
    kind: "choice",
    field,
    usual: "both",
    options: [
      { value: "both", label: "Chat and dock" },
      { value: "inline", label: "Chat" },
      { value: "dock", label: "Dock" },
      ...(dockTab === "Reviews" ? [{ value: "auto_on_warning", label: "Chat, and the dock on a warning" }] : []),
    ],
  };
}

/** What the owner can change and no screen of its own is about. Add a row once something reads the field. */
export const plainSettings: readonly PlainSetting[] = [
  {
    tab: "models",
    label: "Show the spending",
    hint: "What your chats have cost today, above the chat.",
    kind: "switch",
    field: "showTokenBurnPill",
  },
  {
    tab: "assistant",
    label: "Your name",
    hint: `How ${assistantName} addresses you.`,
    kind: "text",
    field: "ownerName",
    placeholder: "Friend",
  },
  {
    tab: "assistant",
    label: "Look pages up in the background",
    hint: "Quick look-ups no longer open in the docked browser. Pages that need a sign-in still do.",
    kind: "switch",
    field: "allowHeadlessBackgroundBrowser",
  },
  {
    tab: "assistant",
    label: "Plans wait for your approval",
    hint: `Before then, ${assistantName} changes nothing that the plan is about.`,
    kind: "choice",
    field: "planExecutionGateMode",
    usual: "smart_gate",
    options: [
      { value: "smart_gate", label: "When they are risky", hint: "Such as those that delete a file, change several, or touch payroll, payouts or live data." },
      { value: "plan_first", label: "Always" },
      { value: "auto_execute", label: "Never" },
    ],
  },
  placeOfNew("Plans", "planDisplayMode"),
  placeOfNew("Reviews", "architectReviewDisplayMode"),
  {
    tab: "assistant",
    label: "Font of the chat",
    hint: "Code keeps its own.",
    kind: "choice",
    field: "chatFontFamily",
    usual: "inter",
    options: [
      { value: "inter", label: "Plain" },
      { value: "serif", label: "With serifs, like a book" },
      { value: "mono", label: "Letters of one width" },
    ],
  },
  {
    tab: "assistant",
    label: "Second opinion on code",
    hint: "A second model reads the changes when a task asks for a review, and helps where a page won't go on.",
    kind: "choice",
    field: "seniorArchitectMode",
    usual: "auto",
    options: [
      { value: "auto", label: "Whoever is at hand" },
      { value: "surgical_api", label: "A model with an API key" },
      { value: "docked_web_ai", label: "Only an AI chat, when I ask for one" },
      { value: "off", label: "Nobody" },
    ],
  },
  {
    tab: "assistant",
    label: "Whose second opinion",
    hint: "It needs a key of yours. For plans, you choose the reviewer with the plan.",
    kind: "choice",
    field: "surgicalReviewerProvider",
    usual: "auto_byok",
    resets: "surgicalReviewerModel",
    options: [
      { value: "auto_byok", label: "Whoever is at hand" },
      ...Object.values(ProviderCatalog).filter(({ id }) => id !== "gemini").map(({ id, name }) => ({ value: id, label: name })),
    ],
  },
  {
    tab: "assistant",
    label: "Model for second opinions",
    hint: "As its provider calls it. Empty means the one that you have chosen for the provider.",
    kind: "text",
    field: "surgicalReviewerModel",
    // Whoever is at hand is another one later, and doesn't know the model.
    isOfUse: ({ surgicalReviewerProvider: provider, surgicalReviewerModel: model }) => Boolean(model || (provider && provider !== "auto_byok")),
    placeholder: "The usual one",
  },
  {
    tab: "coding",
    label: "Test what coding programs deliver",
    hint: `${assistantName} opens the app, tells the program what is broken, and ticks off in the plan what works.`,
    kind: "switch",
    field: "directorQaEnabled",
  },
  {
    tab: "coding",
    label: "How thoroughly",
    hint: "Either way it happens on this computer, never on a live server.",
    kind: "choice",
    field: "directorQaMode",
    usual: "smoke",
    options: [
      { value: "smoke", label: "Read the pages", hint: "Finds pages that are missing or show errors." },
      { value: "e2e_functional", label: "Use the app", hint: "Also enters records, checks that they were stored, and removes them. Takes much longer." },
    ],
  },
  {
    tab: "security",
    label: "Local models only",
    hint: "Nothing you write goes to a model in the cloud. Chats then need a model on this computer.",
    kind: "switch",
    field: "strictLocalOnlyMode",
    isFirst: true,
  },
  {
    tab: "developer",
    label: "Longest reply of Claude, in tokens",
    hint: "A reply that reaches it is cut off.",
    kind: "number",
    field: "maxTokens",
    usual: 4096,
    min: 1024,
    max: 64_000,
    step: 1024,
  },
  {
    tab: "developer",
    label: "Address that network tests measure to",
    hint: "A name or an IP address that answers pings.",
    kind: "text",
    field: "networkProbeAddress",
    placeholder: "1.1.1.1",
    // Where siteNamed returns nothing usable, the text is stored as it was typed, so the owner's
    // entry isn't lost.
    complete: (typed) => siteNamed(typed) || typed,
  },
  {
    tab: "developer",
    label: "Bridge that reads pages in the background",
    hint: "For a studio on another computer. Leave it empty to use this one.",
    kind: "text",
    field: "remoteBridgeUrl",
    placeholder: "http://127.0.0.1:47821",
    complete: withProtocol,
  },
  {
    tab: "assistant",
    label: "OBS Studio's password",
    hint: "For bots that direct a live stream. OBS shows it under Tools, WebSocket Server Settings.",
    kind: "secret",
    field: "obsPassword",
  },
  {
    tab: "developer",
    label: "OBS Studio's address",
    hint: "Only where OBS listens at another port of this computer.",
    kind: "text",
    field: "obsAddress",
    placeholder: "ws://127.0.0.1:4455",
    complete: (typed) => (/^wss?:/i.test(typed) ? typed : withProtocol(typed).replace(/^http/i, "ws")),
  },
  {
    tab: "security",
    label: "Key of sealed bots",
    hint: "A bot that you have sealed opens on another computer with this key only. It is made with the first bot that you seal.",
    kind: "secret",
    field: "packageSecret",
  },
];
