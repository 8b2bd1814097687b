// What all requests to the cloud need to know of its replies.
import { z } from "zod";
import { type JsonObject, wholeNumber } from "../../../shared/untrusted.ts";
import { AppError } from "../../runtime/errors.ts";

export interface CloudReply {
  status: number;
  /** Whether the status is 200 to 299. */
  isSuccess: boolean;
  /** Null unless the reply is a JSON object within its bound. */
  body: JsonObject | null;
  /** The cloud's own explanation, which a refusal shows in place of ours. */
  message: string | null;
}

/** Most endpoints must say `ok: true`. */
export const isConfirmed = (reply: CloudReply): reply is CloudReply & { body: JsonObject } =>
  reply.isSuccess && reply.body?.ok === true;

/** Push and pull count as accepted unless they say `ok: false`. */
export const isRefused = ({ isSuccess, body }: CloudReply): boolean => !isSuccess || body?.ok === false;

/** What a device may do. It may name capabilities that this version does not know. */
export const capabilityListSchema = z
  .array(z.string().min(1).max(120))
  .max(100)
  .refine((capabilities) => new Set(capabilities).size === capabilities.length);

export const isUnhealthyRemoteStatus = (status: string | null): boolean =>
  /^(?:error|failed|down|unhealthy|not_ready)$/i.test(status ?? "");

/** A cloud that does not name its protocol speaks the first. */
export const replyProtocol = (body: JsonObject | null): number => wholeNumber(body?.protocolVersion) ?? 1;

/** The error of a refused request. `code` is for any reason other than the device's token. */
export const cloudRefusal = ({ status, message }: CloudReply, code: string, ownMessage: string): AppError =>
  new AppError(status === 401 || status === 403 ? "CLOUD_API_AUTH_FAILED" : code, message ?? ownMessage);

/** A push or a pull can also be refused for its protocol. */
export const syncRefusal = (reply: CloudReply, code: string, ownMessage: string): AppError =>
  cloudRefusal(reply, reply.status === 426 ? "CLOUD_SYNC_PROTOCOL_UNSUPPORTED" : code, ownMessage);
