/** What the phone app lets the page do. Answers come at once; those named "…Json" are JSON texts. */
interface PhoneOperations {
  getAppVersion(): string;
  getHardwareSpecJson(): string;
  getNetworkTrunkSpecJson(): string;

  /** Answered by the window event "vyra-biometric-result". */
  promptBiometricApproval(requestId: string, title: string, detail: string): void;
  saveMissionPairingForWatch(relayAddress: string, roomId: string, pairingSecret: string): void;
  getFcmToken(): string;
  startTabletGoogleSignIn(url: string): void;
  openExternalDownload(address: string): void;

  navigateDockedBrowser(url: string): void;
  /** Answered by the window event "vyra-android-browser-eval". */
  evalInDockedBrowser(requestId: string, script: string): void;
  syncDockedBrowser(
    isVisible: boolean,
    left: number,
    top: number,
    width: number,
    height: number,
    viewportWidth: number,
    viewportHeight: number,
    url: string,
  ): void;
  reloadDockedBrowser(): void;

  /** True when the phone speaks the text. */
  speakAndroidTts(text: string, rate: number, pitch: number): boolean;
  stopAndroidTts(): void;

  /** Both answer the node's status as JSON text. */
  startCellularRelayNode(flag: false): string;
  stopCellularRelayNode(): string;
}

/** A member is missing where the phone app is too old for it. Calls throw when the phone fails. */
export type PhoneBridge = Partial<PhoneOperations>;

declare global {
  interface Window {
    VyraAndroidBridge?: PhoneBridge;
  }
}

/** The phone app's operations, or null where the page runs elsewhere. */
export function getPhoneBridge(): PhoneBridge | null {
  return window.VyraAndroidBridge ?? null;
}
