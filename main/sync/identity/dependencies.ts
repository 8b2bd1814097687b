// Finds the local row that a received event refers to, and checks that it has the expected store and parents.
import { missingDependencyMessage } from "../../../shared/cloud/messages.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { type Sql, sql } from "../../database/layer/index.ts";
import { AppError } from "../../runtime/errors.ts";
import { referenceAliasEntityType, syncSourceDevice } from "../contract/source-device.ts";
import { addMapping, mappedLocalId, mappingInvalid } from "./entity-map.ts";
import { boundStoreId } from "./local-store.ts";

const parentKeys = ["productId", "saleId", "registerId", "promotionId", "batchId", "returnId"] as const;
export type ParentKey = (typeof parentKeys)[number];
type Parents = { [Key in ParentKey]?: string | null | undefined };

interface DependencyIdentity extends Parents {
  id: string;
  storeId: string;
  /** Of a promotion code only. */
  batchPromotionId?: string;
}

/** A parent that is given, even as null, must be the target's. */
export interface DependencyScope extends Parents {
  storeId: string;
  /** Whose aliases count. Left out, it is the sender of the event that is being applied. */
  sourceDeviceId?: string | null;
}

/** The row is called `own`. Deleted rows are found like the others. */
const identityQueries = {
  Register: sql`storeId FROM Register own`,
  User: sql`storeId FROM User own`,
  Category: sql`storeId FROM Category own`,
  Product: sql`storeId FROM Product own`,
  Customer: sql`storeId FROM Customer own`,
  Supplier: sql`storeId FROM Supplier own`,
  TaxCategory: sql`storeId FROM TaxCategory own`,
  TaxRate: sql`storeId FROM TaxRate own`,
  Promotion: sql`storeId FROM Promotion own`,
  Sale: sql`storeId FROM Sale own`,
  PurchaseOrder: sql`storeId FROM PurchaseOrder own`,
  CashSession: sql`storeId, registerId FROM CashSession own`,
  ProductVariant: sql`storeId, productId FROM ProductVariant own`,
  SaleItem: sql`storeId, saleId, productId FROM SaleItem own JOIN Sale ON Sale.id = saleId`,
  SaleReturn: sql`storeId, saleId FROM SaleReturn own JOIN Sale ON Sale.id = saleId`,
  ReturnItem: sql`storeId, saleId, returnId, productId
    FROM ReturnItem own JOIN SaleReturn ON SaleReturn.id = returnId JOIN Sale ON Sale.id = saleId`,
  PromotionCodeBatch: sql`storeId, promotionId FROM PromotionCodeBatch own JOIN Promotion ON Promotion.id = promotionId`,
  PromotionCode: sql`storeId, own.promotionId, batchId, batch.promotionId AS batchPromotionId FROM PromotionCode own
    JOIN Promotion ON Promotion.id = own.promotionId JOIN PromotionCodeBatch batch ON batch.id = batchId`,
} satisfies Record<string, Sql>;

export type DependencyType = keyof typeof identityQueries;

const parentMismatch = (message: string) => new AppError("SYNC_DEPENDENCY_PARENT_MISMATCH", message);

/** The inbox recognises the message, and tries the event again when the record has arrived. */
export const missingDependency = (entityType: string, cloudId: string) =>
  new AppError("SYNC_DEPENDENCY_MISSING", missingDependencyMessage(entityType, cloudId));

function dependencyIdentity(entityType: string, localId: string): DependencyIdentity | null {
  if (!Object.hasOwn(identityQueries, entityType)) {
    throw new AppError("SYNC_DEPENDENCY_TYPE_INVALID", `Type de dépendance non pris en charge: ${entityType}.`);
  }
  const [identity] = getDatabaseClient().query<DependencyIdentity>(
    sql`SELECT own.id, ${identityQueries[entityType as DependencyType]} WHERE own.id = ${localId}`,
  );
  if (identity?.batchPromotionId && identity.batchPromotionId !== identity.promotionId) {
    throw parentMismatch("Le code promotionnel et son lot désignent des promotions différentes.");
  }
  return identity ?? null;
}

/**
 * The local id, or null while the record is unknown. The id is looked up as a translation, as an alias of the sender
 * and as a local id; these must agree. An id that is found only as a local id gets its self row, if `persist` is set.
 */
export function resolveSyncDependencyId(
  entityType: string,
  cloudId: string,
  scope: DependencyScope,
  persist = true,
): string | null {
  const name = `${entityType}/${cloudId}`;
  const deviceId = scope.sourceDeviceId === undefined ? syncSourceDevice() : scope.sourceDeviceId;
  const global = mappedLocalId(entityType, cloudId);
  const alias = deviceId ? mappedLocalId(referenceAliasEntityType(deviceId, entityType), cloudId) : null;
  const direct = dependencyIdentity(entityType, cloudId);
  if (new Set([global, alias, direct?.id].filter(Boolean)).size > 1) {
    throw mappingInvalid(`L’identifiant ${name} désigne deux entités locales différentes.`);
  }
  const mapped = alias ?? global;
  const target = mapped && mapped !== cloudId ? dependencyIdentity(entityType, mapped) : direct;
  if (!target) {
    if (mapped) throw mappingInvalid(`La correspondance ${name} ne désigne plus une entité locale existante.`);
    return null;
  }
  assertInScope(name, target, scope);
  if (!mapped && persist) addMapping(entityType, cloudId, target.id);
  return target.id;
}

function assertInScope(name: string, target: DependencyIdentity, scope: DependencyScope): void {
  if (target.storeId !== scope.storeId) {
    throw new AppError("SYNC_DEPENDENCY_STORE_SCOPE", `La dépendance ${name} appartient à un autre magasin.`);
  }
  const wrongKey = parentKeys.find((key) => scope[key] !== undefined && scope[key] !== target[key]);
  if (wrongKey) throw parentMismatch(`La dépendance ${name} ne correspond pas au parent attendu (${wrongKey}).`);
}

export function requiredMappedId(entityType: DependencyType, cloudId: unknown, scope: DependencyScope): string {
  if (!cloudId || typeof cloudId !== "string") {
    throw new AppError("SYNC_DEPENDENCY_MISSING", `Référence ${entityType} absente dans l’événement.`);
  }
  const localId = resolveSyncDependencyId(entityType, cloudId, scope);
  if (!localId) throw missingDependency(entityType, cloudId);
  return localId;
}

/** For a reference that may be empty, but whose record must be here when it is not. */
export const requiredIdIfGiven = (entityType: DependencyType, cloudId: unknown, scope: DependencyScope) =>
  cloudId ? requiredMappedId(entityType, cloudId, scope) : null;

export const optionalDependencyId = (entityType: DependencyType, cloudId: unknown, scope: DependencyScope) =>
  cloudId && typeof cloudId === "string" ? resolveSyncDependencyId(entityType, cloudId, scope) : null;

/** A refusal gives null; a defect or a failure of the database is thrown. */
export function unlessRefused<T>(attempt: () => T): T | null {
  try {
    return attempt();
  } catch (error) {
    if (error instanceof AppError) return null;
    throw error;
  }
}

export interface AwaitedDependency {
  cloudStoreId: string;
  entityType: string;
  cloudId: string;
  sourceDeviceId?: string | null | undefined;
}

/** Whether the record that an event waits for has arrived. Nothing is written. */
export function canResolveDomainSyncDependency(dependency: AwaitedDependency): boolean {
  const { cloudStoreId, entityType, cloudId, sourceDeviceId = null } = dependency;
  const storeId = boundStoreId(cloudStoreId);
  if (!storeId) return false;
  return unlessRefused(() => resolveSyncDependencyId(entityType, cloudId, { storeId, sourceDeviceId }, false)) !== null;
}
