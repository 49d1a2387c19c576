const lifecycleEvent = "vyra-app-lifecycle";

/** Calls back when the owner returns to the app; one return may call twice. Gives back what ends that. */
export function watchAppForeground({ onForeground }: { onForeground: () => void }): () => void {
  if (typeof window === "undefined") return () => {};
  const onVisibility = () => {
    if (!document.hidden) onForeground();
  };
  const onLifecycle = (event: Event) => {
    if ((event as CustomEvent<{ foreground?: unknown } | null>).detail?.foreground) onForeground();
  };
  document.addEventListener("visibilitychange", onVisibility);
  addEventListener(lifecycleEvent, onLifecycle);
  return () => {
    document.removeEventListener("visibilitychange", onVisibility);
    removeEventListener(lifecycleEvent, onLifecycle);
  };
}
