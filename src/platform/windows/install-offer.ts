/** The browser's offer to install the studio as an app. */
export interface InstallOffer extends Event {
  prompt(): Promise<unknown>;
}

declare global {
  interface Window {
    /** Held back by the start script until the owner asks for it. */
    __vyraDeferredPwaPrompt?: InstallOffer | null;
  }
}
