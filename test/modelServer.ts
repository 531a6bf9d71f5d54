/*
 * Plays a model provider on a local port, so that tests decide what the model says and can see
 * what it was asked. Each chat request is recorded, handed to the current `answer`, and its reply
 * is sent as a stream or in one piece, as the request wishes. Both ways build on the same pieces
 * of text and tool calls. A reply with a status is sent as an HTTP error instead.
 */
import { randomUUID } from 'node:crypto'
import { once } from 'node:events'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { json } from 'node:stream/consumers'

/** A part of a reply: some text, or a whole call of one tool. */
export type Piece = string | { tool: string; input: unknown } | typeof cutOff

/** Comes last in a reply that was longer than the model may write. */
export const cutOff = Symbol('cut off')

/** What the model says, piece by piece (an endless or waiting iterable keeps the stream open), or how the server refuses. */
export type Reply = Iterable<Piece> | AsyncIterable<Piece> | { status: number; message: string }

/**
 * Just the fields that the tests look at. The body is cast to this type and not checked.
 */
export interface ChatRequest {
  model: string
  messages: { role: string; content?: unknown }[]
  tools?: { function: { name: string } }[]
  stream?: boolean
}

/** A model server of the tests' own that speaks the OpenAI chat protocol at `baseUrl`. */
export interface ModelServer extends AsyncDisposable {
  readonly baseUrl: string
  /** Every chat request so far. */
  readonly requests: readonly ChatRequest[]
  /** Set to choose the replies to come; at first each one repeats the last message. */
  answer: (request: ChatRequest) => Reply
}

export const testModel = 'test-model'

export async function startModelServer(): Promise<ModelServer> {
  const requests: ChatRequest[] = []
  const server = createServer((request, response) => {
    // If answering fails, for instance because a test's generator throws, the connection is cut.
    // The program then sees a broken reply and doesn't wait for ever.
    serve(request, response).catch((error: unknown) => response.destroy(error instanceof Error ? error : undefined))
  })
  // Port 0 lets the system choose a free one, so tests can run side by side. The address is known
  // only after 'listening'.
  server.listen(0, '127.0.0.1')
  await once(server, 'listening')

  const model: ModelServer = {
    baseUrl: `http://127.0.0.1:${(server.address() as AddressInfo).port}/v1`,
    requests,
    // Splits behind each space and keeps the space: 'Good morning' becomes 'Good ' and 'morning',
    // and the joined pieces give the text again.
    answer: (request) => ['You said: ', ...lastText(request).split(/(?<= )/)],
    async [Symbol.asyncDispose]() {
      // Listens before closing, so the event can't be missed. A reply that waits for ever would
      // keep `close` from finishing, so the open connections are cut as well.
      const closed = once(server, 'close')
      server.close()
      server.closeAllConnections()
      await closed
    },
  }

  async function serve(request: IncomingMessage, response: ServerResponse): Promise<void> {
    if (request.method === 'GET' && request.url === '/v1/models') {
      sendJson(response, 200, { object: 'list', data: [{ id: testModel, object: 'model', created: 0, owned_by: 'tests' }] })
      return
    }
    if (request.method !== 'POST' || request.url !== '/v1/chat/completions') {
      sendJson(response, 404, { error: { message: 'Not found' } })
      return
    }
    const body = (await json(request)) as ChatRequest
    // Recorded before the reply is made, so a request counts even if its answer throws or never
    // ends.
    requests.push(body)
    // Looked up on `model` for each request, so a test can put in another answer between two
    // messages.
    const reply = model.answer(body)
    // Arrays and generators have no `status`, which tells a refusal from a list of pieces.
    if ('status' in reply) sendJson(response, reply.status, { error: { message: reply.message } })
    else if (body.stream) await sendStream(response, body.model, reply)
    else await sendWhole(response, body.model, reply)
  }
  return model
}

/** What was said last. */
export const lastText = (request: ChatRequest): string => texts(request).at(-1) ?? ''

/** All that was said, part by part. */
export const texts = ({ messages }: ChatRequest): string[] =>
  messages.flatMap(({ content }) => {
    // Content is a plain string or a list of parts. Parts without text, such as pictures, add
    // nothing, and neither does a message without content.
    if (typeof content === 'string') return content
    return Array.isArray(content) ? content.flatMap((part: { text?: string }) => part.text ?? []) : []
  })

const usage = { prompt_tokens: 12, completion_tokens: 5, total_tokens: 17 }

async function sendStream(response: ServerResponse, model: string, pieces: Iterable<Piece> | AsyncIterable<Piece>): Promise<void> {
  response.writeHead(200, { 'content-type': 'text/event-stream', 'cache-control': 'no-store' })
  // One server-sent event: a data line and the empty line that ends it. Without the second line
  // break the reader would wait for more.
  const send = (chunk: object): boolean => response.write(`data: ${JSON.stringify({ id: 'reply', object: 'chat.completion.chunk', created: 0, model, ...chunk })}\n\n`)
  const sendDelta = (delta: object, finish: string | null = null): boolean => send({ choices: [{ index: 0, delta, finish_reason: finish }] })
  sendDelta({ role: 'assistant', content: '' })
  // Numbers the tool calls in the order they come, the first being 0. Readers put a call together
  // by this index, so two calls with the same one would run into each other.
  let tools = 0
  let isCutOff = false
  for await (const piece of pieces) {
    // The reader may have gone while the next piece was awaited. Returning also ends the generator
    // behind the pieces.
    if (response.destroyed) return
    if (piece === cutOff) isCutOff = true
    else if (typeof piece === 'string') sendDelta({ content: piece })
    else sendDelta({ tool_calls: [{ index: tools++, ...toolCall(piece) }] })
  }
  // The reason comes after all pieces, when it is known which kinds there were. Being cut off
  // outweighs tool calls: a call followed by `cutOff` ends with 'length', a call alone with
  // 'tool_calls'.
  sendDelta({}, isCutOff ? 'length' : tools > 0 ? 'tool_calls' : 'stop')
  // The usage comes in a chunk of its own with no choices, after the finish reason and before the
  // end mark.
  send({ choices: [], usage })
  response.end('data: [DONE]\n\n')
}

async function sendWhole(response: ServerResponse, model: string, pieces: Iterable<Piece> | AsyncIterable<Piece>): Promise<void> {
  let content = ''
  const calls: object[] = []
  // Reads the reply to its end before anything is sent, so an endless one would never be answered
  // this way.
  for await (const piece of pieces) {
    if (typeof piece === 'string') content += piece
    else if (piece !== cutOff) calls.push(toolCall(piece))
  }
  // Spreading `false` adds nothing, so a reply without calls has no `tool_calls` at all instead of
  // an empty list.
  const message = { role: 'assistant', content, ...(calls.length > 0 && { tool_calls: calls }) }
  const finish = calls.length > 0 ? 'tool_calls' : 'stop'
  sendJson(response, 200, { id: 'reply', object: 'chat.completion', created: 0, model, choices: [{ index: 0, message, finish_reason: finish }], usage })
}

/**
 * The protocol carries the arguments as JSON text inside the JSON, so they are encoded twice. A
 * random id keeps calls apart across all replies of a conversation.
 */
const toolCall = (piece: { tool: string; input: unknown }): object => ({
  id: `call_${randomUUID()}`,
  type: 'function',
  function: { name: piece.tool, arguments: JSON.stringify(piece.input) },
})

function sendJson(response: ServerResponse, status: number, body: object): void {
  response.writeHead(status, { 'content-type': 'application/json' }).end(JSON.stringify(body))
}
