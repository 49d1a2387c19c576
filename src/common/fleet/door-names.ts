// Apart from the rest of what is said at the door, which opening the studio does without.
export const doorTokenHeader = "x-fleet-token";
/** The page that a phone opens with the secret of a pairing behind the "#". */
export const pairPagePath = "/pair";
