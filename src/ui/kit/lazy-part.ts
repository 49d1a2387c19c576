import { lazy, type ComponentType, type LazyExoticComponent } from "react";

/** A component whose file loads when it is first shown. */
export function lazyPart<Props>(load: () => Promise<ComponentType<Props>>): LazyExoticComponent<ComponentType<Props>> {
  return lazy(async () => ({ default: await load() }));
}
