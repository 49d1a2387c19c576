import { join } from "node:path";
import { version } from "../package.json";
import { AppMaps } from "./atlas/app-maps.ts";
import { Followers } from "./atlas/changes/followers.ts";
import { SectionAssignments } from "./atlas/assignments/section-assignments.ts";
import { AuditChain } from "./audit/audit-chain.ts";
import { BotFiles } from "./bots/bot-files.ts";
import { Bridge } from "./bridge/bridge.ts";
import { WholeChanges } from "./checkpoints/whole-changes.ts";
import { CompilerChecks } from "./coder/checks/compiler-gate.ts";
import { runningGit } from "./coder/running-git.ts";
import { DevServers } from "./coder/servers/dev-servers.ts";
import type { DataFolder } from "./data/data-folder.ts";
import { keepNotice } from "./data/data-notice.ts";
import { FleetDoor } from "./fleet/fleet-door.ts";
import { FleetIdentity } from "./fleet/fleet-identity.ts";
import { homeModelRoutes } from "./fleet/routes/home-model.ts";
import { phoneHelperRoutes } from "./fleet/routes/phone-helpers.ts";
import { ScreenPictures } from "./fleet/screen/screen-pictures.ts";
import { VisitorDesk } from "./fleet/visitors/visitor-desk.ts";
import { GamePlay } from "./game/game-play.ts";
import { SystemGuard } from "./guard/system-guard.ts";
import { GpuSlotQueue } from "./local-models/gpu-slot-queue.ts";
import { LlamaCppEngine } from "./local-models/llama-cpp/llama-cpp-engine.ts";
import { OllamaDaemon } from "./local-models/ollama-daemon.ts";
import { SystemHeartbeat } from "./local-models/system-heartbeat.ts";
import { BridgeTokens } from "./media/bridge-tokens.ts";
import { removeForgottenFiles } from "./media/forgotten-files.ts";
import { MediaFiles } from "./media/media-files.ts";
import { AppPictures } from "./mission/app-pictures.ts";
import { RunningPrograms } from "./programs/running-programs.ts";
import { markFolders } from "./projects/moved-folders.ts";
import { OutlastingDeeds } from "./page-driver/sending/kept/outlasting-deeds.ts";
import { ProjectRegistry } from "./projects/project-registry.ts";
import { RealChrome } from "./real-chrome/real-chrome.ts";
import type { RunningParts } from "./running-parts.ts";
import type { PageSource } from "./server/page-source.ts";
import { phoneRoutes, screenRoutes } from "./smart-devices/device-routes.ts";
import { SmartDevices } from "./smart-devices/smart-devices.ts";
import { DownloadedModel } from "./speech/downloaded-model.ts";
import { LocalVoice } from "./speech/local-voice.ts";
import { SpeechModels } from "./speech/speech-models.ts";
import { StepFrames } from "./step-frames/step-frames.ts";
import { findUpdates } from "./updates/find-updates.ts";
import type { Launcher } from "./updates/launcher.ts";
import { findPublisher } from "./updates/publish-release.ts";
import { updateRoute } from "./updates/update-family.ts";
import { SidekickContext } from "./studio/sidekick-context.ts";
import { KnownSecrets } from "./vault/known-secrets.ts";
import { OwnersSecrets } from "./vault/owners-secrets.ts";
import { PrintedSecrets } from "./vault/printed-secrets.ts";
import { openVault } from "./vault/vault-family.ts";
import { DockedViews } from "./views/docked-views.ts";
import { OwnersWindows } from "./windows/owners-windows.ts";
import { SectionWorktrees } from "./worktrees/section-worktrees.ts";
import { AnalysisServer } from "./xray/analysis/analysis-server.ts";

interface PartOptions {
  data: DataFolder;
  chromiumFlags: string[];
  modelRepositories: string;
  page: PageSource;
  doorAddresses: readonly string[] | undefined;
  launcher: Launcher | null;
  /** What has an end of its own joins them as it starts. */
  running: RunningParts;
}

export type HostParts = ReturnType<typeof startParts>;

/** What the operations of the host work with. Most of it does nothing until the first of them is called. */
export function startParts({ data, chromiumFlags, modelRepositories, page, doorAddresses, launcher, running }: PartOptions) {
  const folderOf = (name: string) => join(data.path, name);
  const [downloadsFolder, attachmentsFolder, botsFolder] = ["downloads", "attachments", "bots"].map(folderOf) as [string, string, string];
  const projects = new ProjectRegistry(data.database, data.path);
  markFolders(data.database);
  const knownSecrets = new KnownSecrets();
  const ownersSecrets = running.add(new OwnersSecrets(new PrintedSecrets(knownSecrets), () => projects.workFolders()));
  removeForgottenFiles(attachmentsFolder, data);

  running.add(new OutlastingDeeds(folderOf("refused-deeds.json")));
  const browserOptions = { downloadsFolder, extraFlags: chromiumFlags, hideSecrets: (text: string) => knownSecrets.hide(text) };
  const views = running.add(new DockedViews({ profilesFolder: folderOf("profiles"), ...browserOptions }));
  const chrome = running.add(new RealChrome({ profilesFolder: folderOf("chrome-profiles"), ...browserOptions }));

  const pagePictures = running.add(new AppPictures({ chromiumFlags, hideSecrets: browserOptions.hideSecrets }));

  const openedVault = openVault(data, {
    knownSecrets,
    note: (event) => audit.note(event),
    pages: { find: (id) => views.find(id)?.hands, findInRealChrome: (windowId) => chrome.frontTabIn(windowId)?.hands },
  });
  const vault = openedVault.family;
  const audit: AuditChain = new AuditChain(data.database, openedVault.getKey);

  running.add(runningGit);
  const programs = running.add(new RunningPrograms(folderOf("running-programs")));
  const checks = running.add(new CompilerChecks());
  const analysisServer = running.add(new AnalysisServer({ program: builtProgram("vesk") }));

  const heartbeat = new SystemHeartbeat();
  const guard = new SystemGuard({ database: data.database, heartbeat, programs });

  const gpuSlots = new GpuSlotQueue();
  const ollama = running.add(new OllamaDaemon());
  const engine = running.add(new LlamaCppEngine({ folder: folderOf("engine"), programs }));

  const speechModels = running.add(new SpeechModels({ folder: folderOf("speech-models"), repositories: modelRepositories }));
  const voice = running.add(new LocalVoice({ models: speechModels, program: builtProgram("kokoro-process") }));
  const recogniser = running.add(new DownloadedModel<Float32Array, string>({
    models: speechModels, id: "whisper", program: builtProgram("whisper-process"), missingText: "The recogniser isn't on this computer yet.",
  }));
  const voiceLocator = running.add(new DownloadedModel<Float32Array, number[]>({
    models: speechModels, id: "voiceprint", program: builtProgram("voiceprint-process"),
    missingText: "What tells voices apart isn't on this computer yet.",
  }));

  const gamePlay = running.add(new GamePlay(builtProgram("game-process")));

  const appMaps = new AppMaps();
  const mapFollowers = running.add(new Followers());
  const wholeChanges = new WholeChanges(data.path);
  const worktrees = new SectionWorktrees({ data, changes: wholeChanges, checks, programs, maps: appMaps });
  const sidekick = new SidekickContext();
  const ownersWindows = new OwnersWindows();
  const devServers = running.add(new DevServers(programs, {
    findPages: (address) => views.at(address),
    isAtWork: (folder) => ownersWindows.projectsAtWork().some((project) => project === "" || projects.mayConcern(project, folder)),
  }));
  const bridge: Bridge = running.add(new Bridge(data.database, projects, {
    hideSecrets: (value) => ownersSecrets.hide(value),
    findRoutes: async (folder) => (await appMaps.read(folder)).routes,
    readWorkbench: (isMeant) => sidekick.read(isMeant),
    listOpenFolders: () => ownersWindows.projectFolders(),
    note: (event) => audit.note(event),
  }));

  const fleetIdentity = new FleetIdentity(data.path, vault());
  const visitors = new VisitorDesk(data.database);
  const root = join(import.meta.dirname, "../..");
  const updates = findUpdates({
    root, dataFolder: data.path, version, programs, launcher,
    isAtWork: () => ownersWindows.projectsAtWork().length > 0, tell: (notice) => keepNotice(data.path, notice),
  });
  const smartDevices = new SmartDevices({ folder: data.path, secrets: vault(), findEndpoints: () => door.endpoints() });
  const door: FleetDoor = running.add(new FleetDoor({
    page, bridge, programs, identity: fleetIdentity, version, builtAt: Number(import.meta.env.SOURCES_AT ?? 0), findAddresses: doorAddresses && (() => doorAddresses),
    routes: [
      ...homeModelRoutes({ ollama, slots: gpuSlots, describe: () => ({ deviceName: fleetIdentity.get().deviceName, endpoints: door.endpoints() }) }),
      ...phoneHelperRoutes(voice),
      ...phoneRoutes(smartDevices),
      updateRoute(updates),
    ],
    openRoutes: [...visitors.routes, ...screenRoutes(smartDevices)],
  }));
  const screen = running.add(new ScreenPictures({ program: builtProgram("screen-process"), findPage: () => views.lastInUse() ?? chrome.activeTab }));

  return {
    data, projects, knownSecrets, ownersSecrets, downloadsFolder, views, chrome, pagePictures, programs, checks, analysisServer, heartbeat, guard, gpuSlots, ollama, engine,
    speechModels, voice, recogniser, voiceLocator, gamePlay, sidekick, bridge, appMaps, mapFollowers,
    wholeChanges, worktrees, chromiumFlags, vault, openedVault, audit, fleetIdentity, door, screen, visitors, smartDevices, updates,
    publishRelease: findPublisher({ root, dataFolder: data.path, repository: import.meta.env["VITE_RELEASE_REPOSITORY"] ?? "", programs }),
    assignments: new SectionAssignments({ database: data.database, maps: appMaps, worktrees }),
    ownersWindows, devServers,
    botFiles: new BotFiles(botsFolder),
    mediaFiles: new MediaFiles({ attachments: attachmentsFolder, downloads: downloadsFolder, bots: botsFolder, projects }),
    bridgeTokens: new BridgeTokens(),
    stepFrames: new StepFrames({
      folder: folderOf("step-frames"),
      listChatIds: () => data.database.all("SELECT id FROM chats").map(({ id }) => String(id)),
    }),
  };
}

/** One that the build puts beside the host. */
function builtProgram(name: string): string {
  return join(import.meta.dirname, `${name}.js`);
}
