import { getDatabaseClient } from "../../database/client.ts";
import { sql } from "../../database/layer/index.ts";

/** Lists the paths of all images in use. */
export function listReferencedImagePaths(): string[] {
  // Every start waits for this. Unary + makes SQLite use the index of images instead of reading all products.
  const rows = getDatabaseClient().query<{ path: string }>(sql`
    SELECT imagePath AS path FROM Product WHERE +deletedAt IS NULL AND imagePath > ''
    UNION ALL SELECT imagePath FROM ProductVariant WHERE deletedAt IS NULL AND imagePath IS NOT NULL
    UNION ALL SELECT logoPath FROM CompanySettings WHERE logoPath IS NOT NULL`);
  return rows.map(({ path }) => path);
}
