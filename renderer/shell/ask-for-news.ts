import { service } from "./service.ts";

/**
 * Makes this till ask the cloud now, if it synchronises by itself. Open pages follow what arrives. Only who can't go on
 * without the answer waits for it, for a few seconds at most.
 */
export const askForNews = (): Promise<void> => service.cloudApi.askForNews().catch(() => {});
