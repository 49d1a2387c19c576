import { join } from "node:path";
import { atlasFamily } from "./atlas/atlas-family.ts";
import { recoveryFamily } from "./audit/recovery-family.ts";
import { assignmentFamily } from "./atlas/assignments/assignment-family.ts";
import { botFamily } from "./bots/bot-family.ts";
import { sealedPackageFamily } from "./bots/sealed-packages.ts";
import { sharedMemoryFamily } from "./bots/shared-memory.ts";
import { AppTunnel } from "./bridge/app-tunnel.ts";
import { bridgeFamily } from "./bridge/bridge-family.ts";
import { RemoteBridge } from "./bridge/remote-bridge.ts";
import { checkpointFamily } from "./checkpoints/checkpoint-family.ts";
import { codeEditFamily } from "./coder/code-edit-family.ts";
import { coderFamily } from "./coder/coder-family.ts";
import { backupFamily } from "./connectors/backup/backup-family.ts";
import { connectorFamily } from "./connectors/connector-family.ts";
import { crossBrowserFamily } from "./cross-browser/cross-browser-family.ts";
import { chatArchiveFamily } from "./data/chat-archive.ts";
import { chatSearchFamily } from "./data/chat-search.ts";
import { coldArchiveFamily } from "./data/cold-archive.ts";
import { dataNoticeFamily } from "./data/data-notice.ts";
import { pageStoreFamily } from "./data/page-store.ts";
import { recallFamily } from "./data/recall-store.ts";
import { savedTextFamily } from "./data/saved-text-family.ts";
import { fleetFamily } from "./fleet/fleet-family.ts";
import { gameFamily } from "./game/game-family.ts";
import { desktopAppFamily } from "./desktop-apps/desktop-app-family.ts";
import { gitFamily } from "./git/git-family.ts";
import { systemGuardFamily } from "./guard/system-guard-family.ts";
import type { HostParts } from "./host-parts.ts";
import { ideaFamily } from "./ideas/idea-family.ts";
import { lensFamily } from "./live-page/lens-family.ts";
import { livePageFamily } from "./live-page/live-page-family.ts";
import { localModelFamily } from "./local-models/local-model-family.ts";
import { mediaFamily } from "./media/media-family.ts";
import { missionFamily } from "./mission/mission-family.ts";
import { PhonePairing } from "./mission/phone-pairing.ts";
import { networkFamily } from "./network/network-family.ts";
import type { OperationFamily } from "./operations/operation-family.ts";
import { pageDriverFamily } from "./page-driver/page-driver-family.ts";
import { pageFetchFamily } from "./page-fetch/page-fetch-family.ts";
import { planFamily } from "./plans/plan-family.ts";
import { planStateFamily } from "./plans/plan-state-family.ts";
import { contextFileFamily } from "./projects/context-file-family.ts";
import { projectAssetFamily } from "./projects/project-asset-family.ts";
import { projectFileFamily } from "./projects/project-file-family.ts";
import { realChromeFamily } from "./real-chrome/real-chrome-family.ts";
import { sectionPlanFamily } from "./section-plans/section-plan-family.ts";
import { recipeFamily } from "./skills/recipe-family.ts";
import { skillFamily } from "./skills/skill-family.ts";
import { smartDeviceFamily } from "./smart-devices/smart-device-family.ts";
import { speechFamily } from "./speech/speech-family.ts";
import { stepFrameFamily } from "./step-frames/step-frame-family.ts";
import { projectCheckFamily } from "./studio/project-check-family.ts";
import { studioFamily } from "./studio/studio-family.ts";
import { withoutSecretsInAnswers, withoutSecretsInEvents } from "./vault/known-secrets.ts";
import { withoutSecretsInOutput } from "./vault/owners-secrets.ts";
import { directorFamily } from "./views/director-family.ts";
import { dockedViewFamily } from "./views/docked-view-family.ts";
import { testerFamily } from "./tester/tester-family.ts";
import { updateFamily } from "./updates/update-family.ts";
import { visionFamily } from "./vision/vision-family.ts";
import { voiceprintFamily } from "./voiceprint/voiceprint-family.ts";
import { ownersStoreFamily } from "./windows/owners-store.ts";
import { worktreeFamily } from "./worktrees/worktree-family.ts";
import { xrayFamily } from "./xray/xray-family.ts";

/** Each family stands where it belongs by the secrets that its answers could hold, for models read most of them. */
interface FamiliesBySecrets {
  /** It tells none. Or it tells the owner alone, who writes what he reads back as it stands. */
  none: OperationFamily[];
  /** Those of the vault, which pages show. */
  onPages: OperationFamily[];
  /** The same, but only in what it tells unasked: what the owner copies out of a page stays as it is. */
  inPageEvents: OperationFamily[];
  /** Any of the owner's, which stand in his files and in what programs print. */
  inOutput: OperationFamily[];
}

/** All that the page can ask of the host. */
export function hostFamilies(parts: HostParts, studioAddress: () => string): OperationFamily[] {
  const { data, projects, knownSecrets, ownersSecrets, downloadsFolder, views, chrome, programs, checks, ownersWindows, vault } = parts;

  const families: FamiliesBySecrets = {
    none: [
      ownersWindows.family,
      chatArchiveFamily(data.database),
      chatSearchFamily(data.database),
      coldArchiveFamily(data.database),
      recallFamily(data.database),
      pageStoreFamily(data.database, ownersWindows),
      ownersStoreFamily(data.database, ownersWindows),
      dataNoticeFamily(data.path, ownersWindows),
      savedTextFamily(downloadsFolder),
      vault,
      recoveryFamily(parts.openedVault, parts.audit),
      botFamily(data, { files: parts.botFiles, assignments: parts.assignments, views, windows: ownersWindows }),
      sealedPackageFamily(vault()),
      sharedMemoryFamily(data.database, ownersWindows),
      planFamily(data),
      projectFileFamily(data, (from, to) => parts.bridge.moveProject(from, to), (text) => ownersSecrets.findIn(text)),
      projectAssetFamily(data, downloadsFolder),
      atlasFamily({ maps: parts.appMaps, followers: parts.mapFollowers, projects, keptPlansFolder: join(data.path, "plans-before") }),
      assignmentFamily(parts.assignments, projects),
      worktreeFamily(parts.worktrees, projects, { changes: parts.wholeChanges, trials: join(data.path, "worktrees"), maps: parts.appMaps }),
      sectionPlanFamily({ projects, hideSecrets: (text) => ownersSecrets.hide(text) }),
      studioFamily(data, { checks, sidekick: parts.sidekick }),
      checkpointFamily(data, { whenShown: (folder) => parts.devServers.settle(folder), getKey: parts.openedVault.getKey }),
      livePageFamily({ maps: parts.appMaps, projects }),
      lensFamily(projects),
      gitFamily(data),
      // Programs and projects have told the bridge without them.
      bridgeFamily(parts.bridge, { remote: new RemoteBridge(vault()), tunnel: new AppTunnel(programs), studioAddress }),
      fleetFamily(parts),
      updateFamily(parts),
      parts.visitors.family,
      smartDeviceFamily(parts.smartDevices),
      directorFamily(views),
      // Its pictures are taken without them.
      stepFrameFamily(parts.stepFrames, {
        areAvailable: () => views.isAvailable,
        find: (id) => views.find(id),
        findInRealChrome: (windowId) => chrome.frontTabIn(windowId),
      }),
      visionFamily,
      // Its pictures go to the owner, and nobody else.
      gameFamily(parts.gamePlay),
      networkFamily,
      localModelFamily(parts.ollama, parts.engine, parts.heartbeat, parts.gpuSlots),
      systemGuardFamily(parts.guard),
      ideaFamily(data.database, projects),
      recipeFamily(join(data.path, "recipes.json")),
      missionFamily({ projects, pairing: new PhonePairing(vault()), pictures: parts.pagePictures, findTab: (id, windowId) => (id === 0 ? chrome.frontTabIn(windowId) : views.find(id)) }),
      speechFamily(parts.speechModels, parts.voice, parts.recogniser),
      voiceprintFamily(vault(), (samples) => parts.voiceLocator.ask(samples)),
    ],
    onPages: [
      pageDriverFamily(views, chrome),
      realChromeFamily(chrome),
      pageFetchFamily,
      connectorFamily(vault(), parts.audit),
      backupFamily(vault(), downloadsFolder),
      crossBrowserFamily({ programs, chromiumFlags: parts.chromiumFlags }),
      xrayFamily(views, parts.analysisServer),
      // Most documents come from pages.
      mediaFamily(parts.mediaFiles, parts.bridgeTokens),
    ],
    inPageEvents: [
      dockedViewFamily(views),
    ],
    inOutput: [
      coderFamily(data, programs, parts.devServers),
      desktopAppFamily(join(data.path, "desktop-scripts"), programs),
      codeEditFamily(data, checks, (text) => ownersSecrets.findIn(text)),
      projectCheckFamily(data, { programs, checks }),
      testerFamily({ programs, projects, maps: parts.appMaps, chromiumFlags: parts.chromiumFlags, trials: join(data.path, "worktrees") }),
      contextFileFamily(data),
      skillFamily(join(data.path, "skills")),
      planStateFamily(data),
    ],
  };
  return [
    ...families.none,
    ...families.onPages.map((family) => withoutSecretsInAnswers(family, knownSecrets)),
    ...families.inPageEvents.map((family) => withoutSecretsInEvents(family, knownSecrets)),
    ...families.inOutput.map((family) => withoutSecretsInOutput(family, ownersSecrets)),
  ];
}
