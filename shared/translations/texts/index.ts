/*
 * Gathers the text trees of the application's areas into one object, so that a text is reached by
 * a path of keys such as texts.sales.history.scope.recent. Larger areas, for example sales and
 * settings, come from a folder whose own index.ts has already combined its parts. That example
 * path ends at a triple of French, English and Portuguese strings.
 */
import { apiCloud } from "./api-cloud/index.ts";
import { audit } from "./audit.ts";
import { auth } from "./auth.ts";
import { backup } from "./backup.ts";
import { cashControl } from "./cash-control.ts";
import { cashDrawer } from "./cash-drawer.ts";
import { cashOperations } from "./cash-operations.ts";
import { cashSession } from "./cash-session.ts";
import { categories } from "./categories.ts";
import { common } from "./common.ts";
import { customers } from "./customers.ts";
import { dashboard } from "./dashboard.ts";
import { errors } from "./errors.ts";
import { inventory } from "./inventory.ts";
import { labels } from "./labels.ts";
import { modules } from "./modules.ts";
import { nav } from "./nav.ts";
import { products } from "./products.ts";
import { promotions } from "./promotions.ts";
import { purchases } from "./purchases.ts";
import { receiptDocument } from "./receipt-document.ts";
import { reports } from "./reports.ts";
import { returnReceipt } from "./return-receipt.ts";
import { returns } from "./returns.ts";
import { sales } from "./sales/index.ts";
import { serviceSentences } from "./service-sentences.ts";
import { services } from "./services.ts";
import { settings } from "./settings/index.ts";
import { storedWords } from "./stored-words.ts";
import { stores } from "./stores.ts";
import { suppliers } from "./suppliers.ts";
import { tables } from "./tables.ts";
import { taxes } from "./taxes.ts";
import { touchKeyboard } from "./touch-keyboard.ts";
import { training } from "./training.ts";
import { users } from "./users/index.ts";
import { validation } from "./validation.ts";

/**
 * A key here is the first step of a path, so renaming one moves the texts below it. The same name
 * can occur at two levels: texts.backup and texts.settings.backup are different trees, and so are
 * texts.validation and texts.settings.validation. There is no satisfies check on this object;
 * trees such as cashDrawer and modules are checked against TextTree where they are declared.
 */
export const texts = {
  services,
  common,
  tables,
  validation,
  nav,
  auth,
  errors,
  serviceSentences,
  storedWords,
  touchKeyboard,
  receiptDocument,
  returnReceipt,
  settings,
  categories,
  audit,
  backup,
  apiCloud,
  cashSession,
  cashControl,
  cashOperations,
  cashDrawer,
  dashboard,
  purchases,
  taxes,
  users,
  stores,
  promotions,
  sales,
  customers,
  suppliers,
  products,
  labels,
  inventory,
  returns,
  reports,
  training,
  modules,
};
