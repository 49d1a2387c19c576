export type Listener<State> = (state: State) => void;

/** What a service shows to screens and other services. */
export interface Observable<State> {
  /** The same object until the next change. */
  getState(): State;
  /** Calls the listener after every change; gives back what ends that. */
  subscribe(listener: Listener<State>): () => void;
}

export interface MutableObservable<State> extends Observable<State> {
  /** Takes the next state, or a function of the current one. The same state again tells nobody. */
  update(change: State | ((current: State) => State)): void;
}

export function observable<State extends object | string | number | boolean | null>(
  initial: State,
): MutableObservable<State> {
  let state = initial;
  const listeners = new Set<Listener<State>>();

  return {
    getState: () => state,
    subscribe(listener) {
      // A wrapper of its own, so that subscribing one function twice counts twice.
      const entry: Listener<State> = (next) => listener(next);
      listeners.add(entry);
      return () => void listeners.delete(entry);
    },
    update(change) {
      const next = typeof change === "function" ? change(state) : change;
      if (Object.is(next, state)) return;
      state = next;
      for (const listener of [...listeners]) {
        try {
          listener(state);
        } catch (error) {
          console.error("[DaraVor State] a listener failed", error);
        }
      }
    },
  };
}
