/**
 * Holds names that serve as id, key and label at once.
 */
export const lamps = ["desk", "floor"];
