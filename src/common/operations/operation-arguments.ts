/*
 * Gathers the argument schemas of the separate families into one table, so that a call that
 * arrives as a mere name and a list of values can be matched to the schema for that list. Each
 * family module brings an object keyed by operation name; these are spread into a single object,
 * which becomes a map once, when the module loads. The compiler holds that object against the
 * joined interfaces of the shell, so an operation without a schema, even an optional one, stops
 * the build. Names must be unique across families: of two equal ones, the later spread would win.
 */
import type { z } from "zod";
import { atlasArguments } from "./atlas-operations.ts";
import { botArguments } from "./bot-operations.ts";
import { bridgeArguments } from "./bridge-operations.ts";
import { chatArchiveArguments } from "./chat-archive-operations.ts";
import { checkpointArguments } from "./checkpoint-operations.ts";
import { codeEditArguments } from "./code-edit-operations.ts";
import { coderArguments } from "./coder-operations.ts";
import { backupArguments, connectorArguments } from "./connector-operations.ts";
import { contextFileArguments } from "./context-file-operations.ts";
import { dataNoticeArguments } from "./data-notice-operations.ts";
import { desktopAppArguments } from "./desktop-app-operations.ts";
import { directorArguments } from "./director-operations.ts";
import { dockedViewArguments } from "./docked-view-operations.ts";
import { fleetArguments } from "./fleet-operations.ts";
import { gameArguments } from "./game-operations.ts";
import { gitArguments } from "./git-operations.ts";
import { ideaArguments } from "./idea-operations.ts";
import { livePageArguments } from "./live-page-operations.ts";
import { localModelArguments } from "./local-model-operations.ts";
import { mediaArguments } from "./media-operations.ts";
import { missionArguments } from "./mission-operations.ts";
import { networkArguments } from "./network-operations.ts";
import type { ArgumentSchemas } from "./operation-types.ts";
import { otherBrowserArguments } from "./other-browser-operations.ts";
import { ownersStoreArguments } from "./owners-store-operations.ts";
import { pageDriverArguments } from "./page-driver-operations.ts";
import { pageFetchArguments } from "./page-fetch-operations.ts";
import { pageStoreArguments } from "./page-store-operations.ts";
import { planArguments } from "./plan-operations.ts";
import { projectAssetArguments } from "./project-asset-operations.ts";
import { projectFileArguments } from "./project-file-operations.ts";
import { realChromeArguments } from "./real-chrome-operations.ts";
import { recallArguments } from "./recall-operations.ts";
import { recipeArguments } from "./recipe-operations.ts";
import { recoveryArguments } from "./recovery-operations.ts";
import { savedTextArguments } from "./saved-text-operations.ts";
import { sectionArguments } from "./section-operations.ts";
import { sharedMemoryArguments } from "./shared-memory-operations.ts";
import type { ShellChannels, ShellOperations } from "./shell-operations.ts";
import { skillArguments } from "./skill-operations.ts";
import { smartDeviceArguments } from "./smart-device-operations.ts";
import { stepFrameArguments } from "./step-frame-operations.ts";
import { studioArguments } from "./studio-operations.ts";
import { systemGuardArguments } from "./system-guard-operations.ts";
import { testerArguments } from "./tester-operations.ts";
import { updateArguments } from "./update-operations.ts";
import { vaultArguments } from "./vault-operations.ts";
import { visionArguments } from "./vision-operations.ts";
import { voiceArguments, voiceChannelArguments } from "./voice-operations.ts";
import { websiteChatArguments } from "./website-chat-operations.ts";
import { xrayArguments } from "./xray-operations.ts";

/** The schema of every operation's arguments. Only the host checks with them; the page needs the types. */
const schemas: ArgumentSchemas<ShellOperations & ShellChannels> = {
  ...chatArchiveArguments,
  ...recallArguments,
  ...vaultArguments,
  ...projectFileArguments,
  ...dockedViewArguments,
  ...pageDriverArguments,
  ...localModelArguments,
  ...coderArguments,
  ...checkpointArguments,
  ...botArguments,
  ...visionArguments,
  ...xrayArguments,
  ...sharedMemoryArguments,
  ...realChromeArguments,
  ...pageFetchArguments,
  ...mediaArguments,
  ...networkArguments,
  ...savedTextArguments,
  ...stepFrameArguments,
  ...pageStoreArguments,
  ...ownersStoreArguments,
  ...dataNoticeArguments,
  ...planArguments,
  ...contextFileArguments,
  ...otherBrowserArguments,
  ...bridgeArguments,
  ...gitArguments,
  ...codeEditArguments,
  ...projectAssetArguments,
  ...directorArguments,
  ...studioArguments,
  ...voiceArguments,
  ...voiceChannelArguments,
  ...atlasArguments,
  ...sectionArguments,
  ...livePageArguments,
  ...ideaArguments,
  ...systemGuardArguments,
  ...missionArguments,
  ...testerArguments,
  ...gameArguments,
  ...fleetArguments,
  ...updateArguments,
  ...websiteChatArguments,
  ...connectorArguments,
  ...backupArguments,
  ...smartDeviceArguments,
  ...desktopAppArguments,
  ...recoveryArguments,
  ...skillArguments,
  ...recipeArguments,
};

/**
 * Looked up with any string, since a call's name is known only at run time. A map answers
 * undefined for a name it lacks, whereas a plain object would also find inherited ones such as
 * "toString". Each schema takes the whole argument list, not the first argument: for
 * "gitListVersions", [{ cwd: "/shop", files: [] }] passes, but the bare object, an empty list or
 * 2001 files fail. Go on with the parsed result, not the input: parsing drops unknown keys of
 * plain object schemas, and gives a card's first markup line without an id the id "line_0". The
 * precise argument types are lost here.
 */
export const operationArguments: ReadonlyMap<string, z.ZodType> = new Map(Object.entries(schemas));
