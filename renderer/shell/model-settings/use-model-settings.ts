/*
 * Joins the cached list of image model profiles with one editable form and the requests that act
 * on it. Selecting changes only an id; the next render copies that profile into the form, and
 * later refetches leave the copy alone. Requests remember the id they started from, so that their
 * answers, test results and busy marks stay with that profile. Saving and deleting clear the old
 * toast first and refresh the list after success.
 */
import { useMutation, useQueryClient } from '@tanstack/react-query'
import { useEffect, useState } from 'react'
import type { ImageModelProfile } from '../../../contract/image-models'
import { desktopClient } from '../../api/client/desktop-client'
import { errorMessageText } from '../../api/client/error-message-text'
import {
  imageModelProfilesQuery,
  useImageModelProfiles,
} from '../../api/queries/image-model-profiles'
import type { InlineToastInput } from '../frame/toast'
import { imageModelProfileForm, type ProfileForm, profileInputFromForm } from './profile-form'

const RESULT_DURATION_MS = 4000

/**
 * The defaults of an empty form with another name. It has no id, and its empty key is left out of
 * the request.
 */
const NEW_PROFILE: ProfileForm = {
  ...imageModelProfileForm(),
  name: '本机图片模型',
}

interface EditorState {
  selectedId: string
  /** The profile that the form was last filled from, so that a refetch does not overwrite edits. */
  formSourceId: string
  form: ProfileForm
  /** The model ids last fetched from the provider. */
  modelIds: string[]
  isKeyVisible: boolean
}

const NOTHING_SELECTED: EditorState = {
  selectedId: '',
  formSourceId: '',
  form: imageModelProfileForm(),
  modelIds: [],
  isKeyVisible: false,
}

interface TestResult {
  /**
   * The profile that was tested or asked for its models; the result is shown only while this one
   * is selected.
   */
  profileId: string
  ok: boolean
  text: string
}

export type ModelSettings = ReturnType<typeof useModelSettings>

/** The state and actions of the model settings page. */
export function useModelSettings() {
  const queryClient = useQueryClient()
  const profiles = useImageModelProfiles().data?.profiles ?? []
  const [editing, setEditing] = useState(NOTHING_SELECTED)
  const [result, setResult] = useState<TestResult>()
  const [toast, setToast] = useState<InlineToastInput | null>(null)
  const { selectedId, form } = editing
  const selected = profiles.find((profile) => profile.id === selectedId)

  // Runs during render, so the wrong form is not painted first. The first branch selects the first
  // profile once the list has loaded; the second follows a changed selection. Both end with equal
  // ids in the state, which stops a further pass. A selected id that the list does not contain
  // changes nothing.
  if (!selectedId && profiles[0]) setEditing(toEditorState(profiles[0]))
  else if (selected && selected.id !== editing.formSourceId) setEditing(toEditorState(selected))

  useEffect(() => {
    if (!result) return
    // Depends on the result object and not its text, so repeating a test with the same outcome
    // starts a new 4000 ms period.
    const timer = setTimeout(() => setResult(undefined), RESULT_DURATION_MS)
    return () => clearTimeout(timer)
  }, [result])

  /** Does nothing if another profile has been selected in the meantime. */
  function changeForm(changes: Partial<ProfileForm>, profileId = selectedId) {
    // Works from the current state, so several changes made before the next render add up and do
    // not overwrite each other.
    setEditing((current) =>
      current.selectedId === profileId
        ? { ...current, form: { ...current.form, ...changes } }
        : current,
    )
  }

  function showSaved(profile: ImageModelProfile, requestProfileId: string) {
    // If the user has moved on, their new form stays and only the list is refreshed. Otherwise the
    // form takes the stored values and its key field is emptied.
    setEditing((current) =>
      current.selectedId === requestProfileId ? toEditorState(profile) : current,
    )
    refreshProfiles()
  }

  function refreshProfiles() {
    void queryClient.invalidateQueries({ queryKey: imageModelProfilesQuery.queryKey })
  }

  const showError = (error: unknown) =>
    setToast({ kind: 'error', message: errorMessageText(error) })
  // The context of a mutation may be undefined in its error callback; the empty id then stands for
  // no selected profile.
  const showTestError = (error: unknown, profileId = '') =>
    setResult({ profileId, ok: false, text: errorMessageText(error) })
  const closeToast = () => setToast(null)
  const saveForm = (saved: ProfileForm) => {
    // Removes the message of an earlier action before the new request begins, so it cannot be
    // taken for the answer to this one.
    closeToast()
    return desktopClient.models.save(profileInputFromForm(saved))
  }

  const add = useMutation({
    mutationFn: () => saveForm(NEW_PROFILE),
    onSuccess(profile) {
      // The new profile is selected before the list contains it. This works because toEditorState
      // has already filled the form, and the render check finds no profile to copy until the
      // refetch ends.
      setEditing(toEditorState(profile))
      refreshProfiles()
    },
    onError: showError,
  })

  const save = useMutation({
    mutationFn: () => saveForm(form),
    onMutate: () => selectedId,
    onSuccess(profile, _, requestProfileId) {
      setToast({ kind: 'success', message: '图片模型配置已保存。' })
      showSaved(profile, requestProfileId)
    },
    onError: showError,
  })

  const enable = useMutation({
    mutationFn: (enabled: boolean) => saveForm({ ...form, enabled }),
    onMutate(enabled) {
      // Moves the switch at once. If saving fails, onError sets the opposite value, provided the
      // same profile is still selected.
      changeForm({ enabled })
      return selectedId
    },
    onSuccess: (profile, _, requestProfileId) => showSaved(profile, requestProfileId),
    onError(error, enabled, requestProfileId) {
      changeForm({ enabled: !enabled }, requestProfileId)
      showError(error)
    },
  })

  const test = useMutation({
    // Sends the form as it stands, so a connection can be tried before it is saved.
    mutationFn: () => desktopClient.models.test(profileInputFromForm(form)),
    onMutate: () => selectedId,
    onSuccess({ ok, latencyMs, status }, _, profileId) {
      const text = ok ? `连接成功，${latencyMs}ms。` : `连接失败，HTTP ${status}。`
      setResult({ profileId, ok, text })
    },
    onError: (error, _, profileId) => showTestError(error, profileId),
  })

  const fetchIds = useMutation({
    mutationFn: () => desktopClient.models.fetchIds(profileInputFromForm(form)),
    onMutate: () => selectedId,
    onSuccess({ models }, _, requestProfileId) {
      // Model ids belong to the profile they were requested for, so they are dropped if another
      // one is selected by now.
      setEditing((current) =>
        current.selectedId === requestProfileId ? { ...current, modelIds: models } : current,
      )
      const count = models.length
      setResult({
        profileId: requestProfileId,
        ok: count > 0,
        text: count > 0 ? `获取到 ${count} 个模型。` : '没有获取到可用模型 ID。',
      })
    },
    onError(error, _, requestProfileId) {
      setEditing((current) => ({ ...current, modelIds: [] }))
      showTestError(error, requestProfileId)
    },
  })

  const remove = useMutation({
    mutationFn(profileId: string) {
      closeToast()
      return desktopClient.models.delete(profileId)
    },
    onSuccess(list, profileId) {
      queryClient.setQueryData(imageModelProfilesQuery.queryKey, list)
      // If there is no such model, the form stays empty.
      const selectedId = 'preset-openai'
      // Acts only if the deleted profile is still selected. The empty formSourceId makes the next
      // render fill the form if the preset is listed. As selectedId is not empty, the first
      // profile is not chosen in its place.
      setEditing((current) =>
        current.selectedId === profileId ? { ...NOTHING_SELECTED, selectedId } : current,
      )
      refreshProfiles()
    },
    onError: showError,
  })

  // A result is withheld while another profile is selected and shows again on return within its
  // time. The busy mark compares the stored context in the same way.
  return {
    profiles,
    selected,
    editing,
    changeForm,
    select: (id: string) => setEditing((current) => ({ ...current, selectedId: id })),
    toggleKeyVisibility: () =>
      setEditing((current) => ({ ...current, isKeyVisible: !current.isKeyVisible })),
    result: result?.profileId === selectedId ? result : undefined,
    isTesting: test.isPending && test.context === selectedId,
    toast,
    closeToast,
    add,
    save,
    enable,
    test,
    fetchIds,
    remove,
  }
}

/**
 * Also drops the fetched model ids and hides the key, so neither carries over to the next profile.
 */
function toEditorState(profile: ImageModelProfile): EditorState {
  const { id } = profile
  const form = imageModelProfileForm(profile)
  return { selectedId: id, formSourceId: id, form, modelIds: [], isKeyVisible: false }
}
