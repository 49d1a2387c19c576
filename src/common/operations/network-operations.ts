import { z } from "zod";
import type { ArgumentSchemas } from "./operation-types.ts";

export interface NetworkAdapter {
  adapterName: string;
  sourceIp: string;
  description: string;
  [detail: string]: unknown;
}

export interface AdapterMtu {
  adapterName: string;
  sourceIp: string;
  description: string;
  optimalMtu: number;
  optimalMss: number;
  reachable: boolean;
  rttMs: number;
}

export interface MtuProbe {
  optimalMtu: number;
  perAdapterMtu: AdapterMtu[];
  /** Every packet that was sent. */
  results: unknown[];
  engine: string;
}

/** What this machine knows of its network connections. */
export interface NetworkOperations {
  /** Without `neighbors` where the system doesn't tell of them. */
  multiwanPollTelemetry(): Promise<{ adapters: NetworkAdapter[]; neighbors?: Record<string, unknown>[] }>;
  /** Finds the largest packet that reaches a host in one piece. */
  multiwanProbeMtu(target: string): Promise<MtuProbe>;
}

export const networkArguments: ArgumentSchemas<NetworkOperations> = {
  multiwanPollTelemetry: z.tuple([]),
  // No program may take the target for one of its switches.
  multiwanProbeMtu: z.tuple([z.string().max(253).regex(/^[a-z\d][a-z\d.-]*$/i, "This is no address of a host.")]),
};
