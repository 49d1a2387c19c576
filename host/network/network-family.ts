/*
 * Answers the network operations from one shared object that keeps no state.
 */
import type { NetworkOperations } from "#common/operations/network-operations.ts";
import { listAdapters } from "./adapters.ts";
import { listNeighbors } from "./neighbors.ts";
import { probeMtu } from "./probe-mtu.ts";

const operations: NetworkOperations = {
  async multiwanPollTelemetry() {
    const neighbors = await listNeighbors();
    // Where the system doesn't tell, the neighbors key is absent; an empty list stays.
    return { adapters: listAdapters(), ...(neighbors && { neighbors }) };
  },
  multiwanProbeMtu: probeMtu,
};

export const networkFamily = () => operations;
