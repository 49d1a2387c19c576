/** Why nobody listens, where a download is what helps. */
export const needsRecogniserText = "To understand you, the studio needs a download. It knows English, and nothing that you say then leaves this computer.";
export const tooWeakText = "This device isn't strong enough to understand speech by itself.";
