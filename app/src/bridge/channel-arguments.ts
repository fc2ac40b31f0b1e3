/*
 * Validates what a page sends over each invoke channel before a handler sees it. Small shared
 * schemas describe common fields and argument lists, larger ones describe request objects, and a
 * table at the end pairs every channel with a tuple schema for its whole argument list.
 * installHandlers looks up the channel in that table, parses the raw arguments and spreads the
 * result into the handler. The types tie the schemas to the contract, so a channel without one
 * does not compile.
 */
import * as v from 'valibot'
import type { DesktopApiRequest } from '../../../contract/api'
import type { AssetUploadRequest } from '../../../contract/assets'
import type { InvokeChannel, InvokeChannels } from '../../../contract/channels'
import { type ImageModelProfileInput, INVALID_REQUEST_LIMIT } from '../../../contract/image-models'
import { JsonObjectSchema } from '../schemas/json-object'
import { LocalImageRequestSchema } from '../schemas/local-images'
import { nullishField, stringField } from '../schemas/tolerant-fields'
import { FILE_ID } from '../service/download'

/** The count is limited because setting query parameters takes quadratic time. */
const MAX_SEARCH_PARAMS = 100

/**
 * A valibot tuple drops surplus items, so extra arguments are ignored rather than rejected, here
 * and in the other tuples.
 */
const noArguments = v.tuple([])
const oneString = v.tuple([stringField])
/**
 * Accepts any value and reduces it by truthiness: a missing argument or 0 becomes false, but the
 * string 'false' becomes true.
 */
const oneFlag = v.tuple([v.pipe(v.unknown(), v.transform(Boolean))])
const text = nullishField(v.string())
const flag = nullishField(v.boolean())

/**
 * v.object drops unknown keys, so only the listed fields reach the proxy. Header values go through
 * String, so 5 becomes '5' and null becomes 'null', while the body passes as it is.
 */
const ApiRequestSchema = v.object({
  path: v.string('API path must be a string.'),
  method: text,
  searchParams: nullishField(
    v.pipe(
      JsonObjectSchema,
      v.record(v.string(), v.nullish(v.union([v.string(), v.number(), v.boolean()]))),
      v.maxEntries(MAX_SEARCH_PARAMS),
    ),
  ),
  headers: nullishField(v.record(v.string(), v.pipe(v.unknown(), v.transform(String)))),
  body: v.optional(v.unknown()),
  timeoutMs: nullishField(v.number()),
} satisfies Record<keyof DesktopApiRequest, v.GenericSchema>)

const UploadRequestSchema = v.object({
  projectId: text,
  fileName: stringField,
  mimeType: stringField,
  assetType: stringField,
  base64: v.nullish(v.string(), ''),
} satisfies Record<keyof AssetUploadRequest, v.GenericSchema>)

/**
 * Saving a profile, testing it and listing its model ids share this schema. maxConcurrentRequests
 * may be left out, but null or a non-number fails with the limit message.
 */
const ProfileInputSchema = v.object({
  id: text,
  name: text,
  provider: text,
  baseUrl: text,
  modelId: text,
  maxConcurrentRequests: v.optional(v.number(INVALID_REQUEST_LIMIT)),
  enabled: flag,
  setAsDefault: flag,
  supportsSequentialImageGeneration: flag,
  parseAutoSizeFromImagePlan: flag,
  sendAutoAspectResolutionAsSize: flag,
  apiKey: text,
} satisfies Record<keyof ImageModelProfileInput, v.GenericSchema>)

const LayerFontRequestSchema = v.message(
  v.union([
    v.string(),
    v.object({ id: stringField, url: v.string(), byteLength: v.number(), sha256: v.string() }),
  ]),
  'Layer editor font is not allowlisted.',
)

/**
 * One bad id or kind rejects the whole list, as does an empty list, so a save does not start with
 * part of the selection.
 */
const SaveItemsSchema = v.message(
  v.pipe(
    v.array(
      v.object({ id: v.pipe(v.string(), v.regex(FILE_ID)), kind: v.picklist(['local', 'remote']) }),
    ),
    v.nonEmpty(),
  ),
  '作品列表无效。',
)

/** What each handler receives. The image service validates a job action's input by its verb. */
export type ChannelArguments<Channel extends InvokeChannel> = Channel extends 'desktop:image-jobs'
  ? [verb: InvokeChannels[Channel]['args'][0], input: unknown]
  : InvokeChannels[Channel]['args']

/**
 * A new channel in the contract needs both an entry here and a handler in createChannelHandlers,
 * or type checking fails.
 */
export const CHANNEL_ARGUMENT_SCHEMAS: {
  [Channel in InvokeChannel]: v.GenericSchema<unknown, ChannelArguments<Channel>>
} = {
  'desktop:get-environment': noArguments,
  'desktop:open-remote-login': oneString,
  'desktop:open-web-path': oneString,
  'desktop:logout': noArguments,
  'desktop:set-window-button-visibility': oneFlag,
  'desktop:set-preview-overlay-active': oneFlag,
  'desktop:get-update-state': noArguments,
  'desktop:check-for-updates': noArguments,
  'desktop:start-update': v.tuple([
    v.nullish(v.object({ resumePath: stringField }), { resumePath: '' }),
  ]),
  'desktop:quit-for-update': noArguments,
  'desktop:consume-update-recovery': noArguments,
  'desktop:api-request': v.tuple([ApiRequestSchema]),
  'desktop:upload-asset': v.tuple([UploadRequestSchema]),
  'desktop:save-layer-export-as': v.tuple([stringField, stringField]),
  'desktop:image-to-data-url': oneString,
  'desktop:read-layer-font': v.tuple([LayerFontRequestSchema]),
  'desktop:list-image-model-profiles': noArguments,
  'desktop:save-image-model-profile': v.tuple([ProfileInputSchema]),
  'desktop:delete-image-model-profile': oneString,
  'desktop:set-default-image-model-profile': oneString,
  'desktop:test-image-model-profile': v.tuple([ProfileInputSchema]),
  'desktop:list-image-model-ids': v.tuple([ProfileInputSchema]),
  'desktop:image-jobs': v.tuple([
    v.picklist(['submit', 'list', 'get', 'cancel', 'resume', 'retry'], '不支持的本机任务操作。'),
    v.unknown(),
  ]),
  'desktop:generate-local-images': v.tuple([LocalImageRequestSchema]),
  'desktop:revise-local-image': v.tuple([LocalImageRequestSchema]),
  'desktop:list-local-generations': v.tuple([v.nullish(v.string(), '')]),
  'desktop:reveal-local-image': oneString,
  'desktop:save-local-image-as': oneString,
  'desktop:save-all-images': v.tuple([SaveItemsSchema]),
  'desktop:save-remote-image-as': oneString,
}
