import type { FleetDevice, GoogleProfileDevice } from "#common/fleet/fleet-device.ts";
import type { CentralUpdateStatus, UpdateAnswer } from "#common/operations/update-operations.ts";

/** The dialog in which one more device gets the studio. */
export interface PushInstallModalState {
  device: GoogleProfileDevice;
  /** What the picture says; "" while it leads nowhere. */
  autoPairAppUrl: string;
  isBusy: boolean;
  statusMessage: string;
}

export interface UpdateState {
  /** There while the dialog is open. */
  activePushInstallModal: PushInstallModalState | undefined;
  centralUpdateStatus: CentralUpdateStatus | undefined;
  isCheckingUpdates: boolean;
  isPushingUpdate: boolean;
}

export const initialUpdateState: UpdateState = {
  activePushInstallModal: undefined, centralUpdateStatus: undefined, isCheckingUpdates: false, isPushingUpdate: false,
};

export interface UpdateOperations {
  /** Opens the dialog. Without a name, for whichever device comes. */
  pushInstallToGoogleDevice(device: GoogleProfileDevice): Promise<UpdateAnswer>;
  closePushInstall(): void;
  /** Nothing where nobody knows of newer versions at the moment. A silent one leaves the status line. */
  checkCentralUpdates(isSilent?: boolean): Promise<CentralUpdateStatus | undefined>;
  pushUpdateToAllDevices(): Promise<UpdateAnswer>;
  pushUpdateToSingleDevice(device: FleetDevice): Promise<UpdateAnswer>;
  publishBuildToGitHub(tag: string, notes: string): Promise<UpdateAnswer>;
  selfUpdateThisDevice(downloadUrl?: string, source?: string): Promise<UpdateAnswer>;
}
