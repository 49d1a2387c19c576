import { z } from "zod";
import type { ArgumentSchemas } from "./operation-types.ts";

interface NetworkAdapter {
  adapterName: string;
  sourceIp: string;
  [detail: string]: unknown;
}

interface AdapterMtu {
  adapterName: string;
  sourceIp: string;
  description: string;
  optimalMtu: number;
  optimalMss: number;
  reachable: boolean;
  rttMs: number;
}

/** What this machine knows of its network connections. */
export interface NetworkOperations {
  multiwanPollTelemetry(): Promise<{ adapters: NetworkAdapter[]; neighbors: Record<string, unknown>[] }>;
  /** Finds the largest packet that reaches a host in one piece. */
  multiwanProbeMtu(target: string): Promise<{ optimalMtu: number; perAdapterMtu: AdapterMtu[]; results: unknown[]; engine: string }>;
}

export const networkArguments: ArgumentSchemas<NetworkOperations> = {
  multiwanPollTelemetry: z.tuple([]),
  multiwanProbeMtu: z.tuple([z.string().max(253)]),
};
