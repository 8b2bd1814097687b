// The interface between the service and the desktop. No other part of the service knows about windows or browsers.
import type { Language } from "../../shared/translations/index.ts";
import type { Answer } from "../runtime/dispatcher.ts";
import type { Listener, Stop } from "./emitter.ts";

export interface Size {
  width: number;
  height: number;
}
export interface Bounds extends Size {
  x: number;
  y: number;
}

export interface Desktop {
  /**
   * Makes this process the only instance for its data directory. Returns false if another is running, which is then
   * notified of this start.
   */
  claimSingleInstance(onSecondStart: () => void): Promise<boolean>;
  /** Emitted when the last window was closed or the desktop's process ended. */
  onLastWindowClosed(listener: Listener<void>): Stop;
  onHelperGone(listener: Listener<HelperGone>): Stop;
  /** Closes every window and ends; then starts the application again if a relaunch was asked for. */
  stop(): Promise<void>;
  /** Starts the application again with these arguments once `stop` has finished. */
  relaunchAfterStop(args: readonly string[]): void;
  /** Runs the installer of a new version once `stop` has ended, and then starts the application again. */
  installAfterStop(installer: string): void;
  /** Starts a second, detached process of the application with its own window folder, and waits until it runs. */
  startCompanion(start: CompanionStart): Promise<void>;

  /** Sets the handler of the interface's requests. Earlier requests wait for it. */
  answerRequests(answer: (channel: string, payload: unknown, page: number) => Promise<Answer>): void;
  /** The interface has signalled that it can be shown. */
  onInterfaceReady(listener: Listener<number>): Stop;
  /** Sets the handler of `orvela-pos-image:` addresses. */
  serveImages(answer: (address: string) => Promise<ImageAnswer>): void;

  /** Opens the main window without showing it; the interface loads with `MainWindow.loadInterface`. */
  openMainWindow(options: MainWindowOptions): Promise<MainWindow>;
  hasMainWindow(): boolean;
  /** Opens a window that shows one document in front of everything, while the application starts or changes profile. */
  openTransitionWindow(options: TransitionWindowOptions): Promise<TransitionWindow>;
  /** Opens a window that previews a document. Escape closes it. */
  openPreviewWindow(options: PreviewWindowOptions): Promise<OpenWindow>;

  onDisplaysChanged(listener: Listener<void>): Stop;
  /** The computer woke from sleep. */
  onResume(listener: Listener<void>): Stop;

  /** Shows a message and waits until it is dismissed. */
  showMessage(message: Message): Promise<void>;
  /** The file that the user chose to write, or null. Asks before an existing file is replaced. */
  chooseSaveFile(options: SaveFileOptions): Promise<string | null>;
  /** Opens an address with the system's own programs. Only web and mail addresses are opened. */
  openAddress(address: string): Promise<void>;
  documentsFolder(): string;
  /** The language in which the real shop was shown last. */
  shopLanguage(): Language;

  /** Protects short secrets for the user who is signed in to the system. */
  readonly secrets: SecretProtection;

  /** The printers of the system, in the system's order. */
  listPrinters(): Promise<DesktopPrinter[]>;
  /** For a receipt, the width of its roll lets the system tell the margins of that paper. */
  printHead(printer: string, rollWidthMicrons?: number): Promise<PrintHead>;
  /** Opens a hidden page for printing. */
  openPrintPage(): Promise<PrintPage>;
}

export interface HelperGone {
  type: string;
  reason: string;
  exitCode: number;
  serviceName?: string;
  name?: string;
}

export interface CompanionStart {
  args: readonly string[];
  /** The folder for the browser profile of its windows. */
  windowFolder: string;
  environment: NodeJS.ProcessEnv;
}

export interface ImageAnswer {
  status: number;
  headers: Record<string, string>;
  body: Uint8Array | string;
}

export interface OpenWindow {
  isOpen(): boolean;
  close(): Promise<void>;
  onClosed(listener: Listener<void>): Stop;
}

export interface MainWindowOptions {
  title: string;
  /** A PNG file. */
  icon: string;
  /** Where the window opens, and how small it may get, on the work area of the first display. */
  place: (workArea: Bounds) => { bounds: Bounds; minimumSize: Size };
}

export type WindowState = "normal" | "minimised" | "maximised" | "full screen";

/** State, bounds and work area are the last observed values. A requested change shows in them shortly afterwards. */
export interface MainWindow extends OpenWindow {
  /** Names the window's page in requests and in the ready signal. */
  readonly page: number;
  /** Resolves when the document has loaded, and also when it could not: see `onLoadFailed`. */
  loadInterface(): Promise<void>;
  /** Shows a document of the service in place of the interface. Rejects when it can't be loaded. */
  loadDocument(html: string): Promise<void>;

  isShown(): boolean;
  show(): void;
  focus(): void;
  /** Brings a minimised window back. */
  restore(): void;

  state(): WindowState;
  bounds(): Bounds;
  minimumSize(): Size;
  /** The work area of the display that holds most of the window. */
  workArea(): Bounds;
  setBounds(bounds: Bounds): void;
  setMinimumSize(size: Size): void;

  onMoved(listener: Listener<void>): Stop;
  /** The window left the minimised, maximised or full screen state. */
  onRestored(listener: Listener<void>): Stop;
  onFirstPaint(listener: Listener<void>): Stop;
  onInterfaceLoaded(listener: Listener<void>): Stop;
  onLoadFailed(listener: Listener<LoadFailure>): Stop;
  onPageGone(listener: Listener<{ reason: string; exitCode: number }>): Stop;
  onBridgeFailed(listener: Listener<{ error: Error; file: string }>): Stop;
  /** Emitted when the page tries to open a new window. No window opens. */
  onAddressAsked(listener: Listener<string>): Stop;
}

export interface LoadFailure {
  errorCode: number;
  description: string;
  isMainFrame: boolean;
}

export interface TransitionWindowOptions {
  title: string;
  html: string;
  size: Size;
  background: string;
  /** At start-up the interface follows in the same window. A profile switch uses a separate window. */
  purpose: "startup" | "switch";
}

export interface TransitionWindow extends OpenWindow {
  /** Raises the window without giving it the keyboard focus. */
  keepInFront(): void;
  /** Calls a function that its document defines, with plain data. */
  call(functionName: string, argument: unknown): Promise<void>;
}

export interface PreviewWindowOptions {
  title: string;
  html: string;
  size: Size;
  minimumSize: Size;
}

export interface Message {
  title: string;
  message: string;
  detail: string;
}

export interface SaveFileOptions {
  title: string;
  /** An absolute path with the proposed file name. */
  defaultPath: string;
  fileType: { name: string; extension: string };
}

/** The system may ask the user to unlock a key ring first, so every call is asynchronous. */
export interface SecretProtection {
  /** False where the system offers nothing for it, or the user's key ring can't be used. */
  isAvailable(): Promise<boolean>;
  protect(secret: string): Promise<Uint8Array>;
  reveal(protectedSecret: Uint8Array): Promise<string>;
}

export interface DesktopPrinter {
  /** The system's name of the printer. */
  name: string;
  displayName: string;
  description: string;
  /** Status bits as the system reports them. */
  status: number;
  isDefault: boolean;
}

/** What a document must know of its printer to come out whole, with a barcode that scans. */
export interface PrintHead {
  dotsPerInch: number | null;
  /** What it does not reach at the edges of the page. */
  topMicrons: number;
  rightMicrons: number;
  bottomMicrons: number;
  leftMicrons: number;
  /** Every dot that a shape touches turns black, which makes each bar one dot wider than it was drawn. */
  widensShapes: boolean;
  /** What the browser's print dialog prints on, whatever size the document has. */
  dialogPaper?: Size | null;
}

export const unknownPrintHead: PrintHead = {
  dotsPerInch: null,
  topMicrons: 0,
  rightMicrons: 0,
  bottomMicrons: 0,
  leftMicrons: 0,
  widensShapes: false,
};

export interface PrintPage extends OpenWindow {
  load(html: string): Promise<void>;
  /** Runs a script in the page and returns its awaited value. */
  run(script: string): Promise<unknown>;
  /** A dialog that tells which printer was chosen has the document laid out again for it. */
  print(order: PrintOrder, layOutAgain?: LayOut): Promise<PrintOutcome>;
  onPageGone(listener: Listener<void>): Stop;
}

/** Lays the document out for a print head and the paper in use, and returns the size of its page if it has one. */
export type LayOut = (head: PrintHead, paper: Size) => Promise<Size | null>;

export interface PrintOrder {
  /** The print dialog proposes it where it can. With null, the user chooses one there. */
  printer: string | null;
  silent: boolean;
  /** Defaults to the printer's own paper size. */
  paperMicrons?: Size;
}

export type PrintOutcome = { sent: true } | { sent: false; reason: string };

let current: Desktop | null = null;

export function getDesktop(): Desktop {
  if (!current) throw new Error("The desktop has not been set");
  return current;
}

/** The application sets its desktop once, before anything else; tests set a fake. */
export function setDesktop(desktop: Desktop | null): void {
  current = desktop;
}
