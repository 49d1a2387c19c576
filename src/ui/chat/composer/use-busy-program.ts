import { turnState } from "#turn/turn-state.ts";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";

/** The coding program that is at what the owner has sent last; "" for none. */
export function useBusyProgram(): string {
  return useServiceState(turnState, ({ platformProgress }) => (platformProgress && !platformProgress.isStopped ? platformProgress.shortName : ""));
}
