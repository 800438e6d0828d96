/*
 * Describes the machine and the running build as one flat record. collectDeviceInfo reads
 * processor, memory and system from Node and asks the shell for display and graphics; when the
 * shell rejects a question, just the fields of that answer are left out. The card's name is cut
 * from the renderer text, while vendor and driver come from the device list.
 */
import { cpus, release, totalmem } from 'node:os'
import type { ReleaseChannel } from '../../bridge/build-config'
import type { DesktopShell, GpuInfo } from '../shell/desktop-shell'

export interface DeviceInfo {
  app: 'launcher'
  appVersion: string
  dist?: 'dev'
  os: 'windows' | 'mac' | 'linux'
  osVersion: string
  cpuModel: string
  cpuCores: number
  ramMb: number
  resX?: number
  resY?: number
  startedAt: string
  gpuName?: string
  gpuVendor?: string
  gpuDriver?: string
}

const gpuVendors = new Map([
  [0x10de, 'NVIDIA'],
  [0x1002, 'AMD'],
  [0x8086, 'Intel'],
  [0x106b, 'Apple'],
  [0x5143, 'Qualcomm'],
])

/** The card's name out of what the graphics layer calls itself. */
export function gpuNameOf(renderer: string): string {
  // For "ANGLE (AMD Radeon RX 580 Direct3D vs_3_0)" there is no comma inside the brackets, so the
  // whole inside is used and cut before " Direct3D". With commas, the second part is the card.
  const inside = /^ANGLE \((.*)\)$/s.exec(renderer)?.[1]
  return (inside === undefined ? renderer : (inside.split(', ')[1] ?? inside))
    .replace(/^ANGLE \S+ Renderer:\s*/i, '')
    .replace(/\s\(0x[0-9a-f]+\).*$/is, '')
    .replace(/\s(Direct3D\d*|OpenGL|Vulkan|Metal)\b.*$/s, '')
    .trim()
    .slice(0, 128)
}

function gpuFields({ devices, glRenderer = '' }: GpuInfo): Partial<DeviceInfo> {
  // With no active device the first one stands in; an empty list leaves vendor and driver out.
  const gpu = devices.find(({ active }) => active) ?? devices[0]
  const gpuName = gpuNameOf(glRenderer)
  const gpuVendor = gpu && gpuVendors.get(gpu.vendorId)
  return {
    ...(gpuName && { gpuName }),
    ...(gpuVendor && { gpuVendor }),
    ...(gpu?.driverVersion && { gpuDriver: gpu.driverVersion.slice(0, 64) }),
  }
}

function osVersion(displayBackend: string | undefined): string {
  if (process.platform !== 'linux') return release().slice(0, 64)
  const { XDG_SESSION_TYPE, XDG_CURRENT_DESKTOP } = process.env
  // On Linux this gives, for example, "6.8.0 wayland GNOME ozone=wayland"; without a display
  // backend the last part is dropped.
  return [
    release(),
    XDG_SESSION_TYPE || 'unknown',
    XDG_CURRENT_DESKTOP || 'unknown',
    displayBackend && `ozone=${displayBackend}`,
  ]
    .filter(Boolean)
    .join(' ')
    .slice(0, 64)
}

export async function collectDeviceInfo(
  shell: DesktopShell,
  build: { version: string; releaseChannel: ReleaseChannel; startedAt: string },
): Promise<DeviceInfo> {
  const processors = cpus()
  const display = await shell.displaySize().catch(() => null)
  const gpu = await shell.gpuInfo().then(gpuFields, () => ({}))
  return {
    app: 'launcher',
    appVersion: build.version.slice(0, 32),
    ...(build.releaseChannel === 'dev' && { dist: 'dev' as const }),
    os: process.platform === 'win32' ? 'windows' : process.platform === 'darwin' ? 'mac' : 'linux',
    osVersion: osVersion(shell.displayBackend()),
    cpuModel: (processors[0]?.model ?? '').trim().slice(0, 128),
    cpuCores: processors.length,
    ramMb: Math.round(totalmem() / 1_048_576),
    ...(display && { resX: display.width, resY: display.height }),
    startedAt: build.startedAt,
    ...gpu,
  }
}
