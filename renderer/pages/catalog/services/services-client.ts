// The interface's only way to services and their sections. A service process that is older than the page does not
// know them, or answers with products: both end in one error that asks for a restart.
import { service } from "../../../shell/service.ts";
import type { ProductDetail } from "../records.ts";

type ServicesApi = typeof service.services;

export type ServiceSection = Awaited<ReturnType<ServicesApi["listSections"]>>[number];

/**
 * One item of another kind rejects the whole page. An empty page passes, since `every` is true for
 * an empty list.
 */
export const listServices: ServicesApi["listPage"] = async (payload) => {
  const page = await invokeService(() => getServicesApi().listPage(payload));
  if (!page.items.every(isService)) throw restartRequired();
  return page;
};

/**
 * Reads through the products API, so it needs none of the services operations and does not check
 * the kind of the answer.
 */
export const readService = (payload: { token: string; id: string }): Promise<ProductDetail> =>
  service.products.get(payload);

/**
 * The kind is checked after the call has finished, so this restart error does not prove that
 * nothing was stored.
 */
export const saveService: ServicesApi["save"] = async (payload) => {
  const saved = await invokeService(() => getServicesApi().save(payload));
  if (!isService(saved)) throw restartRequired();
  return saved;
};

export const listServiceSections: ServicesApi["listSections"] = (payload) =>
  invokeService(() => getServicesApi("listSections").listSections(payload));

export const saveServiceSection: ServicesApi["saveSection"] = (payload) =>
  invokeService(() => getServicesApi("saveSection").saveSection(payload));

export const deleteServiceSection: ServicesApi["deleteSection"] = (payload) =>
  invokeService(() => getServicesApi("deleteSection").deleteSection(payload));

const isService = (item: ProductDetail) => item.kind === "SERVICE";

const restartRequired = () =>
  new Error("SERVICES_RESTART_REQUIRED: Redémarrez Orvela POS pour charger le module Services.");

/**
 * Call it inside the function given to `invokeService`, so that its throw becomes a rejected
 * promise. `listPage` and `save` are required for every call, the named operations on top.
 */
function getServicesApi(...alsoNeeded: (keyof ServicesApi)[]): ServicesApi {
  const offered: Partial<ServicesApi> | undefined = service.services;
  const needed = ["listPage", "save", ...alsoNeeded] as const;
  if (!needed.every((name) => offered?.[name])) throw restartRequired();
  return service.services;
}

const missingHandler =
  /No handler registered for ['"]services:(listPage|save|listSections|saveSection|deleteSection)['"]/;

/**
 * The `await` inside the `try` matters: returning the bare promise would let a rejection pass by
 * the `catch`. Errors that do not match the pattern are rethrown as the same object.
 */
async function invokeService<Answer>(call: () => Promise<Answer>): Promise<Answer> {
  try {
    return await call();
  } catch (error) {
    throw error instanceof Error && missingHandler.test(error.message) ? restartRequired() : error;
  }
}
