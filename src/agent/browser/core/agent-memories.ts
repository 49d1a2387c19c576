import { z } from "zod";
import { scrubSensitiveText } from "#common/guards/data-safety/scrub-sensitive-text.ts";
import { createId } from "#common/ids.ts";
import { storedList } from "#platform/storage/stored-list.ts";
import { isRecordInCompanyScope } from "../accounts/company-records.ts";
import type { AgentMemory, AutonomyMethods } from "./autonomy-contract.ts";
import type { CoreFields, WritableAgent } from "./contract.ts";

export const memorySchema: z.ZodType<AgentMemory> = z.object({
  id: z.string(),
  category: z.string(),
  title: z.string(),
  content: z.string(),
  companyEntityId: z.string(),
  companyName: z.string(),
  updatedAt: z.number(),
  hasReadOutside: z.literal(true).optional().catch(undefined),
});

const storedMemories = storedList<AgentMemory>({
  key: "daravor_agent_memories_v1",
  schema: memorySchema,
  idOf: ({ id }) => id,
  compare: (one, other) => other.updatedAt - one.updatedAt,
});

/** Shows the agent its notes of all companies, also what other windows add. Gives back what ends that. */
export function followMemories(agent: WritableAgent<CoreFields>): () => void {
  const show = (memories: readonly AgentMemory[]) => {
    agent.memories = memories;
    agent.emit();
  };
  show(storedMemories.getState());
  return storedMemories.subscribe(show);
}

type NewMemory = Parameters<AutonomyMethods["saveMemory"]>[0];

/** A title stands for one note of a company, or of none: the same title again writes it anew. Gives the notes of all companies. */
export function storeMemory(
  input: NewMemory,
  company: Pick<AgentMemory, "companyEntityId" | "companyName">,
): readonly AgentMemory[] {
  const companyEntityId = input.companyEntityId || company.companyEntityId;
  const companyName = input.companyName || company.companyName;
  // Stored in the clear: secrets have their place in the vault.
  const clean = (text: string) => scrubSensitiveText(text.trim()).scrubbedText;
  const title = clean(input.title);
  // Two titles that only differ in a hidden number are two notes.
  const isWhole = title === input.title.trim();
  const isSame = (memory: AgentMemory) => memory.id === input.id
    || (isWhole && memory.title.toLowerCase() === title.toLowerCase() && !memory.companyEntityId === !companyEntityId && isOfCompany(memory, companyEntityId));
  const id = createId("mem", 4);

  storedMemories.update((memories) => {
    const stored = memories.find(isSame);
    const memory: AgentMemory = {
      id: stored?.id ?? id,
      category: input.category || stored?.category || "general",
      title,
      content: clean(input.content),
      companyEntityId: stored?.companyEntityId || companyEntityId,
      companyName: stored?.companyName || companyName,
      updatedAt: Date.now(),
      ...(input.hasReadOutside && { hasReadOutside: true }),
    };
    return [memory, ...memories.filter((other) => other !== stored)];
  });
  return storedMemories.getState();
}

/** Gives back what brings the note back. */
export function forgetMemory(memory: AgentMemory): () => void {
  storedMemories.update((memories) => memories.filter(({ id }) => id !== memory.id));
  return () => storedMemories.update((memories) => [memory, ...memories.filter(({ id }) => id !== memory.id)]);
}

export const memoriesOfAll = storedMemories.getState;

/** The one that stands here for it, if only in other words. */
export function findSameMemory({ id, title, companyEntityId }: AgentMemory): AgentMemory | undefined {
  const memories = storedMemories.getState();
  return memories.find((memory) => memory.id === id) ?? memories.find((memory) => memory.title === title && memory.companyEntityId === companyEntityId);
}

/** Each in the place of the one that stands here for it. */
export function bringBackMemories(memories: readonly AgentMemory[]): void {
  const replaced = new Set(memories.map((memory) => findSameMemory(memory)?.id));
  storedMemories.update((all) => [...memories, ...all.filter(({ id }) => !replaced.has(id))]);
}

export function isOfCompany({ companyEntityId, companyName }: AgentMemory, activeCompanyId: string): boolean {
  return isRecordInCompanyScope({ recordCompanyEntityId: companyEntityId, recordCompanyName: companyName }, activeCompanyId);
}
