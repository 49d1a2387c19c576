import type { ProtocolMapping } from "devtools-protocol/types/protocol-mapping.js";

/** Newer than the types that come with the protocol. */
interface NewCommands {
  "Target.openDevTools": { paramsType: [{ targetId: string }]; returnType: { targetId: string } };
  "Target.getDevToolsTarget": { paramsType: [{ targetId: string }]; returnType: { targetId?: string } };
}

type Commands = ProtocolMapping.Commands & NewCommands;
type Events = ProtocolMapping.Events;

/** A DevTools session with one page (or, without a target, with the browser itself). */
export interface DevToolsSession {
  readonly sessionId: string | undefined;
  /** Rejects when the browser refuses, and when the session ends before it answered. */
  send<Method extends keyof Commands>(
    method: Method,
    ...params: Commands[Method]["paramsType"]
  ): Promise<Commands[Method]["returnType"]>;
  on<Event extends keyof Events>(event: Event, listener: (params: Events[Event][0]) => void): () => void;
}
