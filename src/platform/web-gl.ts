import { z } from "zod";
import { type Observable } from "./state/observable.ts";
import { storedRecord } from "./storage/stored-record.ts";

const safeMode = storedRecord({ key: "daravor_webgl_safe_mode", schema: z.boolean(), initial: false });

/** The owner wants no 3D pictures, since they failed him once. */
export const webGlSafeMode: Observable<boolean> = safeMode;

export function setWebGlSafeMode(isOn: boolean): void {
  safeMode.update(() => isOn);
}
