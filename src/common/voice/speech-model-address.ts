/** Where models come from that the host or the page's own workers load. */
export const publicModelRepositories = "https://huggingface.co";
