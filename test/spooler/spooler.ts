// A real CUPS of the test's own, with its own folder and socket. Its printers keep the dots that their driver receives.
import { execFileSync, spawn } from "node:child_process";
import { once } from "node:events";
import {
  chmodSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { userInfo } from "node:os";
import path from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { type Driver, driverFile } from "./driver.ts";
import { type PrintedPage, readRaster } from "./printed-page.ts";

export type Spooler = Awaited<ReturnType<typeof startSpooler>>;

/** "slow" takes a job and never finishes it; "jams" stops with the first job. */
type Device = "works" | "slow" | "jams";

/** Until it is stopped, this process prints on it and on no other. */
export async function startSpooler() {
  // Not in the private folder of the test run: started by root, the spooler runs its filters as another user.
  const home = mkdtempSync("/tmp/orvela-spooler-");
  const at = (name: string) => path.join(home, name);
  prepareFolder(at);
  process.env.CUPS_SERVER = at("run/socket");
  const daemon = spawn("/usr/sbin/cupsd", ["-f", "-c", at("cupsd.conf"), "-s", at("cups-files.conf")], {
    stdio: "ignore",
  });
  const run = (program: string, ...args: string[]) => execFileSync(program, args, { encoding: "utf8" });
  await until(() => existsSync(at("run/socket")), "The spooler did not start");

  return {
    addPrinter(name: string, driver: Driver = {}, device: Device = "works"): void {
      writeFileSync(at("driver.ppd"), driverFile(driver));
      // It warns that driver files are deprecated.
      const args = ["-p", name, "-E", "-v", `till:/${device}`, "-P", at("driver.ppd")];
      execFileSync("/usr/sbin/lpadmin", args, { stdio: "ignore" });
    },
    makeDefault: (name: string) => run("/usr/sbin/lpadmin", "-d", name),
    pause: (name: string) => run("/usr/sbin/cupsdisable", name),
    refuseJobs: (name: string) => run("/usr/sbin/cupsreject", name),
    waitingJobs: (name: string) => run("/usr/bin/lpstat", "-o", name).split("\n").filter(Boolean).length,
    wineFilter: at("bin/wine-filter"),
    outputFolder: at("out"),
    takePages: (name: string) => takePages(at("out"), name),
    /** The text of every document that the spooler was given, oldest first, with single blanks. */
    documents: () =>
      readdirSync(at("spool"))
        .filter((name) => name.startsWith("d"))
        .sort()
        .map((name) => run("/usr/bin/pdftotext", "-layout", at(`spool/${name}`), "-").replaceAll(/\s+/g, " ")),
    async stop(): Promise<void> {
      delete process.env.CUPS_SERVER;
      daemon.kill();
      await once(daemon, "exit");
      rmSync(home, { recursive: true, force: true, maxRetries: 5 });
    },
  };
}

/** Waits for the next job of this printer. */
export async function takePages(outputFolder: string, printer: string): Promise<PrintedPage[]> {
  const file = path.join(outputFolder, printer);
  await until(() => existsSync(file), `Nothing came out of ${printer}`);
  const pages = readRaster(readFileSync(file));
  rmSync(file);
  return pages;
}

async function until(isDone: () => boolean, failure: string): Promise<void> {
  for (let waitedMs = 0; !isDone(); waitedMs += 20) {
    if (waitedMs > 60_000) throw new Error(failure);
    await wait(20);
  }
}

function prepareFolder(at: (name: string) => string): void {
  for (const folder of ["root/ppd", "run", "spool/tmp", "cache", "out", "bin/backend"]) {
    mkdirSync(at(folder), { recursive: true });
  }
  for (const folder of ["daemon", "filter"]) symlinkSync(`/usr/lib/cups/${folder}`, at(`bin/${folder}`));
  chmodSync(at("."), 0o755);
  chmodSync(at("out"), 0o1777);
  writeFileSync(at("bin/backend/till"), backend(at("out")), { mode: 0o755 });
  writeFileSync(at("bin/wine-filter"), wineFilter, { mode: 0o755 });
  writeFileSync(at("cupsd.conf"), serverSettings(at));
  writeFileSync(at("cups-files.conf"), fileSettings(at));
}

// Exit code 4 tells the spooler to stop the printer.
const backend = (out: string) => `#!/bin/sh
case "$DEVICE_URI" in
  *slow) exec sleep 600;;
  *jams) echo "STATE: +media-jam-error" >&2; cat >/dev/null; exit 4;;
esac
cat "\${6:--}" >"${out}/$1.part" && mv "${out}/$1.part" "${out}/$PRINTER"
`;

// Wine names its paper only by the bounding box of its PostScript. This draws the whole paper, margins included.
const wineFilter = `#!/bin/sh
job=$(mktemp) && cat "\${6:--}" >"$job" && unset PPD && set -- $(grep -a -m 1 '^%%BoundingBox:' "$job" | tr -d '\\r')
exec gs -q -dBATCH -dNOPAUSE -sstdout=%stderr -sOutputFile=%stdout -sDEVICE=cups -dcupsBitsPerColor=1 -dcupsColorSpace=3 \\
  -r203 -dFIXEDMEDIA -dDEVICEWIDTHPOINTS=$(($2 + $4)) -dDEVICEHEIGHTPOINTS=$(($3 + $5)) "$job"
`;

const serverSettings = (at: (name: string) => string) => `Listen ${at("run/socket")}
Browsing No
WebInterface No
ErrorPolicy abort-job
IdleExitTimeout 0
PreserveJobFiles Yes
<Location />
Order allow,deny
Allow all
</Location>
<Policy default>
<Limit All>
Order deny,allow
</Limit>
</Policy>
`;

function fileSettings(at: (name: string) => string): string {
  const { uid, username } = userInfo();
  const group = execFileSync("id", ["-gn"], { encoding: "utf8" }).trim();
  return `${uid === 0 ? "" : `User ${username}\nGroup ${group}`}
SystemGroup ${group}
ServerRoot ${at("root")}
ServerBin ${at("bin")}
StateDir ${at("run")}
RequestRoot ${at("spool")}
TempDir ${at("spool/tmp")}
CacheDir ${at("cache")}
AccessLog ${at("access.log")}
ErrorLog ${at("error.log")}
PageLog ${at("page.log")}
`;
}
