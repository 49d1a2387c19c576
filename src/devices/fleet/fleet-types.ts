import type { ChatAttachment } from "#conversation/session/chat-attachment.ts";
import type { AskedThere } from "#common/fleet/door-protocol.ts";
import type { FleetDevice, FleetMasterAccount, GoogleProfileDevice } from "#common/fleet/fleet-device.ts";
import type { FleetPeer } from "#common/operations/fleet-operations.ts";
import type { PlanSummary } from "#common/plans/plan-record.ts";
import type { Observable } from "#platform/state/observable.ts";
import type { UpdateOperations, UpdateState } from "./updates/update-types.ts";

export interface FleetState extends UpdateState {
  /** The owner and this installation. `loggedIn` and `displayName` follow from the others. */
  masterAccount: FleetMasterAccount & { loggedIn: boolean; displayName: string };
  /** The owner's installations, this one among them. */
  activeDaraVorDevices: readonly FleetDevice[];
  /** Devices of his account, with the studio or without. */
  googleAccountDevices: readonly GoogleProfileDevice[];
  /** The device that this one works on. */
  remoteControlTarget: FleetDevice | undefined;
  /** Whose studio the owner sees while there is such a device. */
  remoteViewMode: "remote" | "local";
  /** Why that device can't be worked on at the moment. */
  remoteProblem: RemoteProblem | undefined;
  /** Other devices that work on this one. */
  incomingRemoteSessions: readonly IncomingRemoteSession[];
  /** The last of them. */
  incomingRemoteSession: IncomingRemoteSession | undefined;
  remoteSessionRejectedNotice: RemoteSessionRejectedNotice | undefined;
  isPopOutMirrorOpen: boolean;
  /** The bot that comes back when this device shows itself again. */
  localBeforeRemoteBotId: string | undefined;
  remoteScreenDataUrl: string | undefined;
  /** Newest first. */
  remoteAuditLog: readonly RemoteAuditEntry[];
  remoteChatHistory: readonly unknown[];
  remoteBotConfig: RemoteBotConfig | undefined;
  isScanning: boolean;
  lastStatusMessage: string | undefined;
  cloudFleetTierStatus: "idle" | "synced";
  /** Why the gateway doesn't take this installation for one of the owner's; "" while it does. */
  cloudProblem: string;
  /** The installations that the gateway knows, by their ids. */
  cloudDevices: readonly string[];
  /** Prompts that wait at the gateway, to and from this device. */
  cloudPrompts: readonly string[];
}

export interface RemoteProblem {
  message: string;
  /** It doesn't know this device any more. */
  mustPair: boolean;
}

export interface IncomingRemoteSession {
  sessionId: string;
  /** As this studio's door knows the device; undefined for one that came by the cloud. */
  peerId?: string | undefined;
  controllerDeviceId: string;
  controllerDeviceName: string;
  controllerOs: string;
  controllerEndpoint?: string | undefined;
  startedAt: number;
}

export interface RemoteSessionRejectedNotice {
  rejectedByDeviceId: string;
  rejectedByDeviceName: string;
  rejectedAt: number;
  message: string;
}

/** What of a bot another device may see and change. */
export interface RemoteBotConfig {
  activeBotId?: string | undefined;
  activeBotName?: string | undefined;
  activeBotIcon?: string | undefined;
  facePresetId?: string | undefined;
  geminiVoice?: string | undefined;
  ttsEngine?: string | undefined;
}

export interface RemoteAuditEntry {
  id: string;
  timestamp: number;
  isoTime: string;
  controllerDevice: string;
  targetDevice: string;
  targetOs: string;
  actionType: "session_start" | "session_end" | "session_rejected" | "settings_updated" | "bot_switched";
  summary: string;
  details?: string | undefined;
}

/** A row of the list that shows all devices of the owner. */
export interface UnifiedDeviceEntry {
  id: string;
  name: string;
  os: string;
  deviceCategory: string;
  installed: boolean;
  status: "online" | "offline" | "not_installed";
  isThisDevice: boolean;
  appVersion?: string;
  updateAvailable?: boolean;
  activeBotName?: string;
  activeBotIcon?: string;
  ipOrStatusLabel: string;
  vyraNode?: FleetDevice;
  googleDevice?: GoogleProfileDevice;
}

type Answer = { ok: boolean; message: string };

export interface AccountOperations {
  refreshStatus(): Promise<void>;
  /** Names the owner to the gateway. Answers what went wrong, "" for nothing. */
  signIn(email: string): Promise<string>;
  signOutGoogle(): Promise<void>;
  updateLocalDeviceName(name: string): Promise<void>;
}

export interface DiscoveryOperations {
  discoverDevices(forceScrape?: boolean): Promise<{ activeCount: number; googleCount: number }>;
  /** Adds the studio at an address and works on it. With the code that it shows, it lets this device in. */
  connectRemoteDeviceByUrl(address: string, name?: string, code?: string): Promise<boolean>;
  forgetDevice(id: string): Promise<void>;
  getUnifiedGoogleProfileDevices(): UnifiedDeviceEntry[];
}

export interface AuditOperations {
  recordRemoteAuditEntry(entry: Omit<RemoteAuditEntry, "id" | "timestamp" | "isoTime">): void;
}

/** What works on one device for another. */
export interface RemotePromptWork {
  /** Without it, the device that the owner works on. */
  target?: FleetDevice;
  /** By this the device knows it, also after a reload of this page. */
  promptId: string;
  /** The device has it already. */
  isResumed?: boolean;
  signal?: AbortSignal;
  /** The device needs its owner's word. The signal ends with the question. */
  onQuestion?: (text: string, signal: AbortSignal, asked?: AskedThere | undefined) => Promise<boolean>;
  /** The plans that stand beside the reply there. */
  onPlans?: (plans: PlanSummary[]) => void;
  /** No door is within reach: the device finds the prompt with its next look at the gateway. */
  onDetour?: () => void;
  /** There is no connection: the prompt waits for one. Without this, it fails. */
  onUnsent?: (() => void) | undefined;
  /** The device has it. */
  onSent?: () => void;
  /** The connection has broken off, or stands again. The work goes on. */
  onBreak?: (isBroken: boolean) => void;
  /** Of the prompt, what the owner has typed. */
  ownersWords?: string;
  /** And of that, what he has pasted. */
  pasted?: readonly string[] | undefined;
  attachments?: readonly ChatAttachment[];
  isPlanOnly?: boolean;
  asksFirst?: boolean;
  chatId?: string;
  /** Of the other device's projects, the one that the chat is for; "" for none. */
  projectId?: string | undefined;
}

export interface RemoteOperations {
  startRemoteControl(target: FleetDevice | GoogleProfileDevice): void;
  stopRemoteControl(): void;
  setRemoteViewMode(mode: "local" | "remote"): void;
  /** False when the owner has ended this session here. */
  applyIncomingRemoteSessionStart(session: IncomingRemoteSession): boolean;
  applyIncomingRemoteSessionEnd(deviceName: string, signal: Pick<IncomingRemoteSession, "sessionId" | "controllerDeviceId">): void;
  /** One refusal can come twice: by the door and by the cloud, with the same signal. */
  applyRemoteSessionRejectedByTarget(deviceId: string, deviceName: string, signalId?: string): void;
  /** Without a session, the last one. */
  rejectIncomingRemoteControl(session?: IncomingRemoteSession): Promise<void>;
  dismissRejectedNotice(): void;
  fetchRemoteChatHistory(target?: FleetDevice): Promise<readonly unknown[]>;
  fetchRemoteBotConfig(target?: FleetDevice): Promise<RemoteBotConfig | undefined>;
  saveRemoteBotConfig(patch: RemoteBotConfig, target?: FleetDevice): Promise<boolean>;
  captureRemoteDeviceScreen(target?: FleetDevice, isQuiet?: boolean): Promise<string | undefined>;
  activateBotOnRemoteDevice(device: FleetDevice, bot: string | { id: string }): Promise<Answer>;
  /** Rejects with a reason for the owner where the device didn't run it. */
  executePromptOnRemoteTarget(prompt: string, botId: string, work: RemotePromptWork): Promise<{ reply: string }>;
}

export interface CloudOperations {
  syncCloudFleetHeartbeat(reason?: string): Promise<void>;
  /** Tells the device that asked what came of it. */
  reportCloudCommandReply(commandId: string, result: Readonly<Record<string, unknown>>, status?: string): Promise<void>;
  createMagicDeviceJoinLink(): Promise<{ ok: true; joinUrl: string; token: string; expiresAt: number; message: string } | { ok: false; message: string }>;
}

/** All of the owner's installations. Groups reach each other through this, never by import. */
export interface DeviceFleetManager
  extends Observable<FleetState>, AccountOperations, DiscoveryOperations, AuditOperations, RemoteOperations, CloudOperations, UpdateOperations {
  /** Calls every listener, with the account's fields in order. */
  emit(): void;
}

export interface FleetCore {
  getState(): FleetState;
  subscribe: Observable<FleetState>["subscribe"];
  /** Puts the fields into the state that holds now, and tells every listener. */
  update(change: Partial<FleetState> | ((state: FleetState) => Partial<FleetState>)): void;
  /** The studios that let this device in, with what each gave it for that. */
  peers: { tokenOf(deviceId: string): string; keep(peer: FleetPeer): Promise<void> };
  manager: DeviceFleetManager;
}
