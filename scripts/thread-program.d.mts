import type { Plugin } from 'vite'

export function threadPrograms(): Plugin
