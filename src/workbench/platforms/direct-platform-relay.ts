// Not built yet.

/** A coding program whose chat is docked beside ours. */
export interface DirectPlatform {
  id: string;
  kind: string;
  name: string;
  shortName: string;
}

export interface RelayOptions {
  win32RelayAutoSubmit: boolean;
  submitRequested: boolean;
}

export interface RelayResult {
  ok: boolean;
  /** The platform has confirmed that it got the text. */
  verified: boolean;
  transport?: string;
  summary: string;
}

/** No platform can be docked so far. */
export const directPlatformRelay = {
  getActiveDirectPlatform: (): DirectPlatform | null => null,
  sendDirectPlatformMessage(_platform: DirectPlatform, _text: string, _options: RelayOptions): Promise<RelayResult> {
    return Promise.resolve({ ok: false, verified: false, summary: "No coding platform is docked." });
  },
  stopDirectPlatformGeneration(_platform: DirectPlatform): void {},
};
