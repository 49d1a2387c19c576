/** Where a step acts, in the text of its page. */
export const stepMark = "(it stands here)";
