import type { BridgeProgram } from "#common/operations/bridge-operations.ts";
import { observable } from "#platform/state/observable.ts";
import { isCodingProgram } from "#projects/coder/coding-programs.ts";

/** A coding program that the owner can write to. Several copies of one program count as one. */
export interface DirectPlatform {
  /** As the bridge calls it, such as "claude_code". */
  id: string;
  name: string;
  shortName: string;
}

export interface RelayOptions {
  win32RelayAutoSubmit: boolean;
  submitRequested: boolean;
  /** The program's answer names it. */
  messageId?: string;
  /** The program's question that this answers. */
  inReplyToId?: string;
  /** Several copies of a program may be there, each in another folder. Without it, the active project's. */
  projectPath?: string | undefined;
}

export interface RelayResult {
  ok: boolean;
  /** The program has the text. */
  verified: boolean;
  transport?: string;
  summary: string;
}

const active = observable<DirectPlatform | null>(null);

/** Brings the owner's messages to the coding program that he has chosen in this window. */
export const directPlatformRelay = {
  getState: active.getState,
  subscribe: active.subscribe,
  getActiveDirectPlatform: active.getState,
  focusPlatform: (platform: DirectPlatform): void => active.update(platform),
  clearDirectPlatform: (): void => active.update(null),

  async sendDirectPlatformMessage(platform: DirectPlatform, text: string, options: RelayOptions): Promise<RelayResult> {
    const { sendToProgram } = await import("./send-to-program.ts");
    return sendToProgram(platform, text, options);
  },
  async stopDirectPlatformGeneration(platform: Pick<DirectPlatform, "id">): Promise<void> {
    const { takeBackWords } = await import("./send-to-program.ts");
    return takeBackWords(platform);
  },
};

export function platformOf({ platform, label }: Pick<BridgeProgram, "platform" | "label">): DirectPlatform {
  return { id: platform, name: label, shortName: label.replace(/ IDE$/i, "") };
}

/** Those that are there. Another studio reads the bridge, and answers nobody. */
export function listPlatforms(programs: readonly BridgeProgram[]): DirectPlatform[] {
  const present = programs.filter((program) => program.isConnected && isCodingProgram(program));
  return present.filter(({ platform }, index) => present.findIndex((other) => other.platform === platform) === index).map(platformOf);
}
