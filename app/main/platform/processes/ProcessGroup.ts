import type { Process } from "./Process.ts";

/** The processes of one site, which run and end together. */
export class ProcessGroup {
  readonly processes: Process[];

  constructor(processes: Process[]) {
    this.processes = processes;
  }

  attachProcess(process: Process): void {
    this.processes.push(process);
  }

  async startAll(): Promise<void> {
    await Promise.all(this.processes.map((process) => process.start()));
  }

  async stopAll(): Promise<void> {
    await Promise.all(this.processes.map((process) => process.stop()));
  }

  async restartAll(): Promise<void> {
    await Promise.all(this.processes.map((process) => process.restart()));
  }
}
