import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

/** Why nothing came of a skill, as pages have a text for each. */
export type SkillReason =
  | 'skill_not_found' | 'skill_name_exists' | 'skill_invalid' | 'skill_bot_unavailable' | 'skill_files_invalid' | 'skill_file_unavailable' | 'skill_preview_expired'
  | 'skill_import_invalid' | 'skill_import_unsupported' | 'skill_import_unsafe' | 'skill_import_unreadable'
  | 'skill_import_too_large' | 'skill_import_file_too_large' | 'skill_import_too_many_files'
  | 'skill_picker_unavailable' | 'skill_picker_busy'

export const refusal = (reason: SkillReason): RpcError => new RpcError(RpcErrorCodes.invalidParams, reason)
