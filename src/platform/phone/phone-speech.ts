import { getPhoneBridge } from "./phone-bridge.ts";

/** False where no phone takes the text. It doesn't tell when it has spoken. */
export function speakOnPhone(text: string, rate: number, pitch: number): boolean {
  try {
    return getPhoneBridge()?.speakAndroidTts?.(text, rate, pitch) === true;
  } catch {
    return false;
  }
}

export function silencePhone(): void {
  try {
    getPhoneBridge()?.stopAndroidTts?.();
  } catch {
    // Then it speaks to its end.
  }
}
