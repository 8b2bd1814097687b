// Every operation that the page can ask for, by channel. Each subsystem binds its own in its channels.ts.
import { channels as access } from "./access/channels.ts";
import { channels as app } from "./app/channels.ts";
import { channels as backup } from "./backup/channels.ts";
import { channels as cash } from "./cash/channels.ts";
import { channels as catalog } from "./catalog/channels.ts";
import { channels as cloud } from "./cloud/channels.ts";
import { channels as pricing } from "./pricing/channels.ts";
import { channels as printing } from "./printing/channels.ts";
import { channels as reports } from "./reports/channels.ts";
import { channels as sales } from "./sales/channels.ts";
import { channels as sync } from "./sync/channels.ts";
import { channels as training } from "./training/channels.ts";

/**
 * Spreads are merged from top to bottom: if two subsystems bound the same channel name, the lower
 * one would replace the other without an error. Names must therefore be unique across all
 * subsystems, which the prefix before the colon helps to ensure.
 */
export const operations = {
  ...app,
  ...backup,
  ...access,
  ...catalog,
  ...pricing,
  ...sales,
  ...printing,
  ...cash,
  ...reports,
  ...training,
  ...sync,
  ...cloud,
};
/**
 * Derived from the object, so it follows each added or changed channel.
 */
export type Operations = typeof operations;
