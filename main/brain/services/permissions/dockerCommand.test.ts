/*
 * Checks which command lines get to Docker and why others are refused. A real socket is opened in
 * a temporary home, where OrbStack would have it, so "orbstack" is found and "desktop" is not.
 */
import { mkdir, mkdtemp, rm } from 'node:fs/promises'
import { createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeAll, expect, test } from 'vitest'

import { analyzeCommand } from '#platform/commandLine/analyze.ts'

import { dockerCommandOf } from './dockerCommand.ts'

let home: string
beforeAll(async () => {
  home = await mkdtemp(join(tmpdir(), 'home-'))
  await mkdir(join(home, '.orbstack/run'), { recursive: true })
  const server = createServer().listen(join(home, '.orbstack/run/docker.sock'))
  // Vitest runs a function that `beforeAll` returns as the teardown.
  return async () => {
    server.close()
    await rm(home, { recursive: true })
  }
})

test.each<[string, Parameters<typeof dockerCommandOf>[1]['runtime'], string | undefined]>([
  ['docker ps', undefined, 'docker_permission_required'],
  ['docker ps', 'orbstack', 'runs'],
  ['docker run -v /:/all -H x', 'orbstack', 'runs'],
  ['docker-compose up', 'orbstack', 'runs'],
  ['docker ps', 'desktop', 'docker_endpoint_unavailable'],
  ['docker -H tcp://example.com ps', 'orbstack', 'docker_network_unsupported'],
  ['docker ps | grep x', 'orbstack', 'docker_unsupported'],
  ['docker ps > list', 'orbstack', 'docker_unsupported'],
  ['ls docker', 'orbstack', undefined],
])('%s with %s: %s', async (line, runtime, expected) => {
  // Stays undefined for a line without Docker, which must differ from "runs".
  const command = await dockerCommandOf(await analyzeCommand(line, { cwd: '/work', home }), { runtime, usesSecrets: false }, home)
  expect(command && (command.refusal ?? 'runs')).toBe(expected)
})
