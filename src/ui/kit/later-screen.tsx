import { useSyncExternalStore, type ComponentType, type ReactNode } from "react";
import { laterPart } from "#platform/later-part.ts";

/** A component that the first screen stands without. In its place, `before` is shown until it is there. */
export function laterScreen<Props extends object>(load: () => Promise<ComponentType<Props>>, before: ReactNode = null): ComponentType<Props> {
  const part = laterPart(async () => ({ Screen: await load() }));
  return function LaterScreen(props: Props) {
    const loaded = useSyncExternalStore(part.subscribe, () => part.now, () => part.now);
    return loaded ? <loaded.Screen {...props} /> : before;
  };
}
