import { spawn } from "node:child_process";
import { existsSync } from "node:fs";
import { createInterface } from "node:readline";
import type { DesktopShell, MenuItem } from "../shell.ts";
import { callListener } from "./failures.ts";

/**
 * Shows an icon with a menu, and prints the number of each chosen item. Ends when its input does, so the icon never
 * outlives the application.
 */
const script = `
Add-Type -AssemblyName System.Windows.Forms, System.Drawing
$icon = New-Object System.Windows.Forms.NotifyIcon
$icon.Icon = New-Object System.Drawing.Icon $env:ORVEL_TRAY_ICON
$icon.Text = $env:ORVEL_TRAY_TOOLTIP
$menu = New-Object System.Windows.Forms.ContextMenuStrip
$number = 0
foreach ($label in $env:ORVEL_TRAY_LABELS -split '\\|') {
  $item = $menu.Items.Add($label)
  $item.Tag = $number++
  $item.add_Click({ [Console]::Out.WriteLine($this.Tag) })
}
$icon.ContextMenuStrip = $menu
$showMenu = $icon.GetType().GetMethod('ShowContextMenu', [Reflection.BindingFlags]'Instance,NonPublic')
$icon.add_MouseClick({ if ($_.Button -eq 'Left') { [void]$showMenu.Invoke($icon, $null) } })
$icon.Visible = $true
$end = [Console]::OpenStandardInput().ReadAsync((New-Object byte[] 1), 0, 1)
$timer = New-Object System.Windows.Forms.Timer
$timer.Interval = 500
$timer.add_Tick({ if ($end.IsCompleted) { $icon.Visible = $false; [System.Windows.Forms.Application]::Exit() } })
$timer.Start()
[System.Windows.Forms.Application]::Run()`;

/** An icon in the notification area of Windows. Other systems have none that works without further programs. */
export function openTray({ icon, tooltip, menu }: Parameters<DesktopShell["tray"]>[0]): { destroy(): void } | null {
  if (!existsSync(icon)) return null;
  const program = spawn("powershell", ["-NoProfile", "-NonInteractive", "-STA", "-Command", script], {
    stdio: ["pipe", "pipe", "ignore"],
    windowsHide: true,
    env: {
      ...process.env,
      ORVEL_TRAY_ICON: icon,
      ORVEL_TRAY_TOOLTIP: tooltip,
      // Windows draws this label as a separator.
      ORVEL_TRAY_LABELS: menu.map((item: MenuItem) => item.label ?? "-").join("|"),
    },
  });
  createInterface({ input: program.stdout }).on("line", (line) => {
    callListener(() => menu[Number(line)]?.click?.());
  });
  program.on("error", (error) => process.stderr.write(`The tray icon can't be shown: ${error.message}\n`));
  program.stdin.on("error", () => undefined);
  return { destroy: () => program.stdin.end() };
}
