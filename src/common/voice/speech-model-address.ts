/** Where models come from that the host or the page's own workers load. */
export const publicModelRepositories = "https://huggingface.co";

/** The host's address for the files of the models that it has downloaded. */
export const speechModelPath = "/speech-model";
