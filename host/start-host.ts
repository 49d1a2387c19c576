import { join } from "node:path";
import { botAssetPath } from "#common/net/bot-files.ts";
import { mediaBridgePath, mediaUploadPath } from "#common/net/media-bridge.ts";
import { outsideFetchPath } from "#common/net/outside-call.ts";
import { stepFramePath } from "#common/operations/step-frame-operations.ts";
import { publicModelRepositories } from "#common/voice/speech-model-address.ts";
import { botFamily } from "./bots/bot-family.ts";
import { BotFiles } from "./bots/bot-files.ts";
import { AppTunnel } from "./bridge/app-tunnel.ts";
import { bridgeFamily } from "./bridge/bridge-family.ts";
import { Bridge } from "./bridge/bridge.ts";
import { programBridgePath } from "./bridge/programs/program-server.ts";
import { RemoteBridge } from "./bridge/remote-bridge.ts";
import { studioBridgePath, studioDoor } from "./bridge/studio-door.ts";
import { checkpointFamily } from "./checkpoints/checkpoint-family.ts";
import { CompilerChecks } from "./coder/checks/compiler-gate.ts";
import { codeEditFamily } from "./coder/code-edit-family.ts";
import { coderFamily } from "./coder/coder-family.ts";
import { chatArchiveFamily } from "./data/chat-archive.ts";
import { coldArchiveFamily } from "./data/cold-archive.ts";
import { openDataFolder } from "./data/data-folder.ts";
import { dataNoticeFamily } from "./data/data-notice.ts";
import { pageStoreFamily } from "./data/page-store.ts";
import { recallFamily } from "./data/recall-store.ts";
import { savedTextFamily } from "./data/saved-text-family.ts";
import { gitFamily } from "./git/git-family.ts";
import { LlamaCppEngine } from "./local-models/llama-cpp/llama-cpp-engine.ts";
import { localModelFamily } from "./local-models/local-model-family.ts";
import { OllamaDaemon } from "./local-models/ollama-daemon.ts";
import { BridgeTokens } from "./media/bridge-tokens.ts";
import { removeForgottenFiles } from "./media/forgotten-files.ts";
import { MediaBridge } from "./media/media-bridge.ts";
import { mediaFamily } from "./media/media-family.ts";
import { MediaFiles } from "./media/media-files.ts";
import { networkFamily } from "./network/network-family.ts";
import type { OperationFamily } from "./operations/operation-family.ts";
import { pageDriverFamily } from "./page-driver/page-driver-family.ts";
import { pageFetchFamily } from "./page-fetch/page-fetch-family.ts";
import { planFamily } from "./plans/plan-family.ts";
import { RunningPrograms } from "./programs/running-programs.ts";
import { contextFileFamily } from "./projects/context-file-family.ts";
import { projectAssetFamily } from "./projects/project-asset-family.ts";
import { projectFileFamily } from "./projects/project-file-family.ts";
import { ProjectRegistry } from "./projects/project-registry.ts";
import { removeUnfinishedFiles } from "./projects/unfinished-files.ts";
import { realChromeFamily } from "./real-chrome/real-chrome-family.ts";
import { RealChrome } from "./real-chrome/real-chrome.ts";
import { handleOutsideFetch } from "./server/outside-fetch.ts";
import type { PageSource } from "./server/page-source.ts";
import { StudioServer, type HostRoute, type ProgramRoute } from "./server/studio-server.ts";
import { DownloadedModel } from "./speech/downloaded-model.ts";
import { LocalVoice } from "./speech/local-voice.ts";
import { speechFamily } from "./speech/speech-family.ts";
import { SpeechModels } from "./speech/speech-models.ts";
import { stepFrameFamily } from "./step-frames/step-frame-family.ts";
import { StepFrames } from "./step-frames/step-frames.ts";
import { SidekickContext } from "./studio/sidekick-context.ts";
import { studioFamily } from "./studio/studio-family.ts";
import { KnownSecrets, withoutSecretsInAnswers, withoutSecretsInEvents } from "./vault/known-secrets.ts";
import { learnSecrets, withoutSecretsInOutput } from "./vault/owners-secrets.ts";
import { PrintedSecrets } from "./vault/printed-secrets.ts";
import { vaultFamily } from "./vault/vault-family.ts";
import { directorFamily } from "./views/director-family.ts";
import { dockedViewFamily } from "./views/docked-view-family.ts";
import { DockedViews } from "./views/docked-views.ts";
import { visionFamily } from "./vision/vision-family.ts";
import { voiceprintFamily } from "./voiceprint/voiceprint-family.ts";
import { OwnersWindows } from "./windows/owners-windows.ts";
import { AnalysisServer } from "./xray/analysis/analysis-server.ts";
import { xrayFamily } from "./xray/xray-family.ts";

export interface HostOptions {
  /** 0 takes any free port. */
  port: number;
  dataFolder: string;
  chromiumFlags: string[];
  /** Where the models for speech come from; the public repository where none is given. */
  modelRepositories?: string;
  page: PageSource;
}

export interface RunningHost {
  /** The address that lets one browser in. */
  readonly openingAddress: string;
  /** What the owner should know about the data folder. */
  readonly notices: readonly string[];
  close(): Promise<void>;
}

/** Rejects with a reason for the owner when the data folder or the port can't be used. */
export async function startHost({ port, dataFolder, chromiumFlags, modelRepositories = publicModelRepositories, page }: HostOptions): Promise<RunningHost> {
  const data = openDataFolder(dataFolder);
  const downloadsFolder = join(data.path, "downloads");
  const knownSecrets = new KnownSecrets();
  const hideSecrets = (text: string) => knownSecrets.hide(text);
  const views = new DockedViews({
    profilesFolder: join(data.path, "profiles"),
    downloadsFolder,
    extraFlags: chromiumFlags,
    hideSecrets,
  });
  const ollama = new OllamaDaemon();
  const programs = new RunningPrograms(join(data.path, "running-programs"));
  const engine = new LlamaCppEngine({ folder: join(data.path, "engine"), programs });
  const botsFolder = join(data.path, "bots");
  const botFiles = new BotFiles(botsFolder);
  const chrome = new RealChrome({
    profilesFolder: join(data.path, "chrome-profiles"), downloadsFolder, extraFlags: chromiumFlags, hideSecrets,
  });
  const bridgeTokens = new BridgeTokens();
  const attachmentsFolder = join(data.path, "attachments");
  removeForgottenFiles(attachmentsFolder, data);
  const projects = new ProjectRegistry(data.database, data.path);
  void removeUnfinishedFiles(data.path, projects.folders());
  const mediaFiles = new MediaFiles({
    attachments: attachmentsFolder,
    downloads: downloadsFolder,
    bots: botsFolder,
    projects,
  });
  const mediaBridge = new MediaBridge(mediaFiles, bridgeTokens);
  const stepFrames = new StepFrames({
    folder: join(data.path, "step-frames"),
    listChatIds: () => data.database.all("SELECT id FROM chats").map(({ id }) => String(id)),
  });
  const analysisServer = new AnalysisServer({ program: join(import.meta.dirname, "vesk.js") });
  const speechModels = new SpeechModels({ folder: join(data.path, "speech-models"), repositories: modelRepositories });
  const localVoice = new LocalVoice({ models: speechModels, program: join(import.meta.dirname, "kokoro-process.js") });
  const recogniser = new DownloadedModel<Float32Array, string>({
    models: speechModels, id: "whisper", program: join(import.meta.dirname, "whisper-process.js"), missingText: "The recogniser isn't on this computer yet.",
  });
  const voiceLocator = new DownloadedModel<Float32Array, number[]>({
    models: speechModels, id: "voiceprint", program: join(import.meta.dirname, "voiceprint-process.js"),
    missingText: "What tells voices apart isn't on this computer yet.",
  });
  const compilerChecks = new CompilerChecks();
  const sidekick = new SidekickContext(() => bridge.projects.activeFolder());
  const printedSecrets = new PrintedSecrets(knownSecrets);
  const withoutOwnersSecrets = (family: OperationFamily) => withoutSecretsInOutput(family, printedSecrets, () => projects.folders());
  const bridge = new Bridge(data.database, projects, {
    async hideSecrets(value) {
      await learnSecrets(printedSecrets, projects.folders());
      return printedSecrets.hide(value);
    },
    readWorkbench: (isMeant) => sidekick.read(isMeant),
  });
  const vault = vaultFamily(data, {
    knownSecrets,
    pages: { find: (id) => views.find(id)?.hands, findInRealChrome: () => chrome.activeTab?.hands },
  });
  const ownersWindows = new OwnersWindows();
  const families = [
    ownersWindows.family,
    chatArchiveFamily(data.database),
    coldArchiveFamily(data.database),
    recallFamily(data.database),
    pageStoreFamily(data.database, ownersWindows),
    dataNoticeFamily(data.path),
    vault,
    projectFileFamily(data),
    planFamily(data),
    withoutOwnersSecrets(contextFileFamily(data)),
    withoutSecretsInEvents(dockedViewFamily(views), knownSecrets),
    withoutSecretsInAnswers(pageDriverFamily(views), knownSecrets),
    stepFrameFamily(stepFrames, {
      areAvailable: () => views.isAvailable,
      find: (id) => views.find(id),
      findInRealChrome: () => chrome.activeTab,
    }),
    localModelFamily(ollama, engine),
    botFamily(data.path, botFiles),
    visionFamily,
    savedTextFamily(downloadsFolder),
    withoutOwnersSecrets(coderFamily(data, programs)),
    withoutOwnersSecrets(codeEditFamily(data, compilerChecks)),
    checkpointFamily(data),
    gitFamily(data),
    bridgeFamily(bridge, {
      remote: new RemoteBridge(vault()),
      tunnel: new AppTunnel(programs),
      studioAddress: () => new URL(server.openingAddress).origin,
    }),
    projectAssetFamily(data, downloadsFolder),
    studioFamily(data, { programs, checks: compilerChecks, sidekick }),
    directorFamily(views),
    networkFamily,
    mediaFamily(mediaFiles, bridgeTokens),
    pageFetchFamily,
    withoutSecretsInAnswers(realChromeFamily(chrome), knownSecrets),
    withoutSecretsInAnswers(xrayFamily(views, analysisServer), knownSecrets),
    speechFamily(speechModels, localVoice, recogniser),
    voiceprintFamily(vault(), (samples) => voiceLocator.ask(samples)),
  ];
  const routes: HostRoute[] = [
    { method: "POST", path: outsideFetchPath, needsPass: true, handle: handleOutsideFetch },
    { method: "GET", path: botAssetPath, handle: botFiles.sendImage },
    { method: "GET", path: stepFramePath, handle: stepFrames.sendPicture },
    { method: "GET", path: mediaBridgePath, handle: mediaBridge.read },
    { method: "POST", path: mediaUploadPath, handle: mediaBridge.upload },
  ];
  const programRoutes: ProgramRoute[] = [
    { path: programBridgePath, handle: bridge.server.handle },
    { path: studioBridgePath, handle: studioDoor(bridge) },
  ];
  const server = new StudioServer({ port, sessionsFile: join(data.path, "browser-sessions"), page, families, routes, programRoutes });

  const close = async () => {
    await bridge.close();
    await server.close();
    for (const model of [localVoice, recogniser, voiceLocator]) model.close();
    await Promise.all([speechModels.close(), views.close(), chrome.close(), ollama.close(), engine.close(), programs.close(), analysisServer.close(), compilerChecks.close()]);
    await page.close();
    data.close();
  };
  try {
    await server.listen();
  } catch (error) {
    await close();
    throw error;
  }
  speechModels.resumeDownloads();
  return { openingAddress: server.openingAddress, notices: data.notices, close };
}
