import type { NetworkOperations } from "#common/operations/network-operations.ts";
import { listAdapters } from "./adapters.ts";
import { listNeighbors } from "./neighbors.ts";
import { probeMtu } from "./probe-mtu.ts";

const operations: NetworkOperations = {
  multiwanPollTelemetry: async () => ({ adapters: listAdapters(), neighbors: await listNeighbors() }),
  multiwanProbeMtu: probeMtu,
};

export const networkFamily = () => operations;
