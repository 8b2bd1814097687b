// A module sends the events of one type. Materializing lets each enabled module send, one after the other.
import type { EnvelopedEventType } from "../contract/event-types.ts";
import type { OutgoingEvent } from "../queue/outbox.ts";
import type { RecordKind, Watched } from "./record-kind.ts";
import type { Steps } from "./slices.ts";

/** One turn through the modules. */
export interface Round {
  cloudStoreId: string;
  storeId: string;
  /** Send everything, changed or not: the store is being published for a new workstation. */
  isForced: boolean;
  /** The ids to look at, in order and in pages: the marked and owed ones, or all in a full pass. */
  idPages(watched: Watched): Iterable<string[]>;
  /** Gives the event its final key and queues it. Returns true if the cloud is known to hold it already. */
  queue(event: OutgoingEvent): boolean;
}

export interface OutgoingModule {
  eventType: EnvelopedEventType;
  /** The records that have notes. */
  kinds: readonly RecordKind[];
  /** What else the module wants marks for, such as images. */
  alsoWatched?: readonly Watched[];
  /** A collection is sent whole, in chunks. */
  isCollection?: boolean;
  /** False while what the module owes has to wait. The scheduler then starts no run for it. */
  canSendOwed?(): boolean;
  /** Ends what earlier versions from the cloud have left open. Comes first, and also where the module may not send. */
  settle?(round: Round): void;
  sendRecords?(round: Round): Steps;
  /** Comes after the records of all modules, and outside a transaction. */
  sendFiles?(round: Round): Promise<void>;
}

export const watchedBy = ({ kinds, alsoWatched = [] }: OutgoingModule): Watched[] => [...kinds, ...alsoWatched];
