import { lazy, type ComponentType, type LazyExoticComponent } from "react";
import { getShellConnection } from "#platform/shell/shell-bridge.ts";

/**
 * A component whose file loads when it is first shown. The host has that file: while it is gone, this waits for it, where
 * `lazy` alone would fail for good.
 */
export function lazyPart<Props>(load: () => Promise<ComponentType<Props>>): LazyExoticComponent<ComponentType<Props>> {
  return lazy(async () => ({ default: await loadFromHost(load) }));
}

async function loadFromHost<Part>(load: () => Promise<Part>): Promise<Part> {
  try {
    return await load();
  } catch (error) {
    const status = getShellConnection()?.status;
    if (status?.getState() !== "lost") throw error;
    await new Promise<void>((resolve) => {
      const stop = status.subscribe((now) => {
        if (now !== "connected") return;
        stop();
        resolve();
      });
    });
    return loadFromHost(load);
  }
}
