// A backup package travels as one event per chunk of each file. Every chunk describes the whole transfer.
import { z } from "zod";

export const backupEventType = "CLOUD_BACKUP_CHUNK_V1";
export const backupChunkBytes = 2 * 1024 * 1024;

export const transferSchema = z.object({
  backupId: z.string(),
  fileName: z.string(),
  sizeBytes: z.int().min(0),
  createdAt: z.iso.datetime({ offset: true }),
  files: z.array(
    z.object({ relativePath: z.string(), sizeBytes: z.int().min(0), sha256: z.string(), chunks: z.int().min(1) }),
  ),
});
export type Transfer = z.output<typeof transferSchema>;
export type TransferredFile = Transfer["files"][number];
