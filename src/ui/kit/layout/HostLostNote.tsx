import { Unplug } from "lucide-react";
import { useHostLost } from "../hooks/use-host-lost.ts";
import { EmptyState } from "./EmptyState.tsx";

/** In a place that is still loading: why it stays empty, once the host is gone. */
export function HostLostNote() {
  return useHostLost() && <EmptyState icon={Unplug}>The studio has stopped on this computer. This opens as soon as it runs again.</EmptyState>;
}
