import { bareOrder } from "#common/guards/owner/plain-words.ts";

/** An action that waits until the owner has confirmed it by hand. */
export interface PendingSensitiveAction {
  actionId: string;
  title: string;
  detail: string;
  /** The owner's words that asked for it. */
  rawInput: string;
}

/** What a command did, in one line. */
interface InterfaceCommandReceipt {
  id: string;
  actionId: string;
  label: string;
  timestamp: number;
  canUndo: boolean;
  undo?: () => void;
}

export interface InterfaceCommandResult {
  handled: boolean;
  pendingConfirmation?: PendingSensitiveAction;
  receipt?: InterfaceCommandReceipt;
}

/** What came of a name: whose it is, and what takes the switch back, if it changed anything. */
export type SwitchResult = { switched: false } | { switched: true; name: string; undo: (() => void) | undefined; isInOwnWindow?: boolean };

/** How the interface stands, and what can be done to it. */
export interface InterfaceContext {
  isPaneSwapped: boolean;
  /** In pixels. */
  composerHeight: number;
  workspace: "chat" | "browser";
  /** A coding program can put the project online, at the press of a button. */
  hasLiveButton: boolean;
  /** A plan of the company on screen was reviewed. */
  hasReview: boolean;
  setPaneSwapped(isSwapped: boolean): void;
  setComposerHeight(height: number): void;
  switchWorkspace(workspace: "chat" | "browser" | "command_center"): void;
  openSettings(): void;
  openProjects(): void;
  /** Where he hasn't said that it is a bot, `isSaid` is false, and the name has to tell: "Switch to live" may be about a payment page. */
  switchBot(name: string, isSaid?: boolean): SwitchResult;
  switchProject(name: string, isSaid?: boolean): SwitchResult;
  /** Opens the window of a bot. Gives its name, null for a name that nobody has. */
  popOutBot(name: string): string | null;
}

interface Done {
  label: string;
  undo?: (() => void) | undefined;
}

interface Phrase {
  /** The whole of what the owner said; its group is a name. */
  pattern: RegExp;
  actionId: string;
  /** Null when the words mean something else after all. */
  run(context: InterfaceContext, name: string): Done | null;
}

const workspaces = {
  chat: ["chat", "The chat stands alone"],
  browser: ["browser", "The browser is open"],
  "command center": ["command_center", "The command center is open"],
} as const;

const longestCommand = 60;
const composerStep = 96;

const phrases: readonly Phrase[] = [
  {
    pattern: /^(?:(?:switch|change) (?:the )?project to (.+)|(?:switch|change) to (?:the )?project (.+)|(?:switch|change) to (?:the )?(.+) project|switch (?:company to (.+)|to (?:the )?(.+) company))$/i,
    actionId: "switch_project",
    run: ({ switchProject }, name) => doneBy(switchProject(name), "Switched to"),
  },
  {
    pattern: /^(?:talk to (?:the )?(.+?)(?: bot)?|(?:switch|change) to (?:the )?(.+) bot)$/i,
    actionId: "switch_bot",
    run: ({ switchBot }, name) => doneBy(switchBot(name), "You are talking to"),
  },
  {
    pattern: /^(?:switch|change) to (?:the )?(.+)$/i,
    actionId: "switch_by_name",
    run: ({ switchBot, switchProject }, name) => doneBy(switchBot(name, false), "You are talking to") ?? doneBy(switchProject(name, false), "Switched to"),
  },
  {
    pattern: /^pop out (?:the )?(.+?)(?: bot)?$/i,
    actionId: "pop_out_bot",
    run({ popOutBot }, name) {
      const botName = popOutBot(name);
      return botName === null ? null : { label: ownWindowOf(botName) };
    },
  },
  {
    pattern: /^(?:show|(?:go|switch) to) (?:me )?(?:the )?(chat|browser|command center)$/i,
    actionId: "switch_workspace",
    run({ workspace, switchWorkspace }, name) {
      const [wanted, label] = workspaces[name.toLowerCase() as keyof typeof workspaces];
      switchWorkspace(wanted);
      return { label, undo: wanted === workspace ? undefined : () => switchWorkspace(workspace) };
    },
  },
  {
    pattern: /^swap (?:the )?panes$/i,
    actionId: "swap_panes",
    run({ isPaneSwapped, setPaneSwapped }) {
      setPaneSwapped(!isPaneSwapped);
      return { label: "Swapped the panes", undo: () => setPaneSwapped(isPaneSwapped) };
    },
  },
  {
    pattern: /^(?:(bigger|larger|smaller) composer|make the composer (bigger|larger|smaller))$/i,
    actionId: "resize_composer",
    run({ composerHeight, setComposerHeight }, name) {
      const isSmaller = name.toLowerCase() === "smaller";
      setComposerHeight(composerHeight + (isSmaller ? -composerStep : composerStep));
      return { label: `The composer is ${isSmaller ? "smaller" : "bigger"}`, undo: () => setComposerHeight(composerHeight) };
    },
  },
  {
    pattern: /^(?:open|show)(?: me)? (?:the )?settings$/i,
    actionId: "open_settings",
    run({ openSettings }) {
      openSettings();
      return { label: "Opened the settings" };
    },
  },
  {
    pattern: /^(?:open|show) (?:me )?(?:the |my |all )?projects$/i,
    actionId: "open_projects",
    run({ openProjects }) {
      openProjects();
      return { label: "Opened the projects" };
    },
  },
];

interface SensitivePhrase extends Omit<PendingSensitiveAction, "rawInput"> {
  pattern: RegExp;
  /** Where it isn't, the words are for the model. */
  isPossible?(context: InterfaceContext): boolean;
}

const sensitivePhrases: readonly SensitivePhrase[] = [
  {
    pattern: /^unlock (?:the |my )?vault$/i,
    actionId: "sensitive_vault_unlock",
    title: "Open the vault?",
    detail: "It lists the saved sign-ins and keys of this company.",
  },
  {
    pattern: /^deploy (?:it |this )?(?:to )?(?:live|production)$/i,
    actionId: "sensitive_live_deploy",
    title: "Deploy to live?",
    detail: "The tab “Coding” opens: its button “🚀 Push Live Now” puts the project online.",
    isPossible: ({ hasLiveButton }) => hasLiveButton,
  },
  {
    pattern: /^approve (?:the |this |my )?(?:architect )?review(?: (?:before|for) (?:going |it goes )?live)?$/i,
    actionId: "sensitive_approve_review_before_live",
    title: "Approve the review?",
    detail: "The tab “Reviews” opens: there you read it, and decide.",
    isPossible: ({ hasReview }) => hasReview,
  },
  {
    pattern: /^end (?:all |the )?leftover processes$/i,
    actionId: "sensitive_reap_zombies",
    title: "End leftover processes?",
    detail: "Only what the studio has started for its own tasks ends, and only if it has outlived them.",
  },
];

/** Takes what is meant for the interface itself. Anything else, such as "open settings for my shop", is for the model. */
export function routeInterfaceCommand(text: string, context: InterfaceContext): InterfaceCommandResult {
  const rawInput = text.trim();
  if (rawInput.length > longestCommand) return { handled: false };
  const words = bareOrder(rawInput);

  const sensitive = sensitivePhrases.find(({ pattern, isPossible }) => pattern.test(words) && (isPossible?.(context) ?? true));
  if (sensitive) {
    const { actionId, title, detail } = sensitive;
    return { handled: true, pendingConfirmation: { actionId, title, detail, rawInput } };
  }
  for (const { pattern, actionId, run } of phrases) {
    const [whole, ...names] = pattern.exec(words) ?? [];
    const done = whole === undefined ? null : run(context, names.find(Boolean) ?? "");
    if (done) return { handled: true, receipt: receiptOf(actionId, done) };
  }
  return { handled: false };
}

function doneBy(result: SwitchResult, words: string): Done | null {
  if (!result.switched) return null;
  return { label: result.isInOwnWindow ? ownWindowOf(result.name) : `${words} ${result.name}`, undo: result.undo };
}

function ownWindowOf(botName: string): string {
  return `${botName} has a window of its own`;
}

function receiptOf(actionId: string, { label, undo }: Done): InterfaceCommandReceipt {
  const timestamp = Date.now();
  return { id: `${actionId}_${timestamp}`, actionId, label, timestamp, canUndo: Boolean(undo), ...(undo && { undo }) };
}
