/*
 * Holds the state and the server calls behind a page that edits image model profiles. The form is
 * a local copy of the selected profile: a render fills it when the selection moves to another id,
 * edits go through changeForm, and the mutations send it to the host. Answers to save, enable and
 * fetchIds are checked against the id that was selected when the request began, so a late one does
 * not land in another profile's form. Changes to the stored profiles end by invalidating the
 * profile query, which brings the list up to date.
 */
import { useMutation, useQueryClient } from '@tanstack/react-query'
import { useEffect, useState } from 'react'
import type { ImageModelProfile } from '../../../contract/image-models'
import { desktopClient } from '../desktop-client/desktop-client'
import { errorMessageText } from '../desktop-client/error-message-text'
import type { InlineToastInput } from '../frame/toast'
import { imageModelProfilesQuery, useImageModelProfiles } from '../queries/image-model-profiles'
import { imageModelProfileForm, type ProfileForm, profileInputFromForm } from './profile-form'

const RESULT_SHOWN_MS = 4000
const FIRST_PROFILE_ID = 'preset-openai'

/**
 * Carries no id, so profileInputFromForm leaves the id out of the request and the profile is saved
 * without naming an existing one.
 */
const NEW_PROFILE: ProfileForm = {
  ...imageModelProfileForm(),
  name: '本机图片模型',
}

interface Editing {
  selectedId: string
  /** The profile whose values the form took last; a refreshed list leaves what was typed since. */
  builtFor: string
  form: ProfileForm
  /** What the model service answered when asked for its models. */
  modelIds: string[]
  keyShown: boolean
}

const NOTHING_SELECTED: Editing = {
  selectedId: '',
  builtFor: '',
  form: imageModelProfileForm(),
  modelIds: [],
  keyShown: false,
}

interface TestResult {
  ok: boolean
  text: string
}

export type ModelSettings = ReturnType<typeof useModelSettings>

/** Everything that the settings page knows and does; nothing of it outlives the page. */
export function useModelSettings() {
  const queries = useQueryClient()
  const profiles = useImageModelProfiles().data?.profiles ?? []
  const [editing, setEditing] = useState(NOTHING_SELECTED)
  const [result, setResult] = useState<TestResult>()
  const [notice, setNotice] = useState<InlineToastInput | null>(null)
  const { selectedId, form } = editing
  const selected = profiles.find((profile) => profile.id === selectedId)

  // State is set during render so that React renders again before showing a form that belongs to
  // another profile. It settles after one pass, because editingOf makes selectedId and builtFor
  // equal. With profiles a and b, choosing b leaves builtFor at a, so the form is rebuilt from b
  // once.
  if (!selectedId && profiles[0]) setEditing(editingOf(profiles[0]))
  else if (selected && selected.id !== editing.builtFor) setEditing(editingOf(selected))

  useEffect(() => {
    if (!result) return
    // Each new result restarts the full 4000 ms, as the cleanup cancels the timer of the one
    // before it.
    const timer = setTimeout(() => setResult(undefined), RESULT_SHOWN_MS)
    return () => clearTimeout(timer)
  }, [result])

  /** Changes the form unless the user has meanwhile turned to another profile. */
  function changeForm(changes: Partial<ProfileForm>, ofProfile = selectedId) {
    setEditing((now) =>
      now.selectedId === ofProfile ? { ...now, form: { ...now.form, ...changes } } : now,
    )
  }

  function showSaved(profile: ImageModelProfile, savedFrom: string) {
    // Rebuilding from the host's answer shows the values as stored and empties the typed key.
    setEditing((now) => (now.selectedId === savedFrom ? editingOf(profile) : now))
    refreshProfiles()
  }

  function refreshProfiles() {
    void queries.invalidateQueries({ queryKey: imageModelProfilesQuery.queryKey })
  }

  const showFailure = (error: unknown) =>
    setNotice({ kind: 'error', message: errorMessageText(error) })
  const showTestFailure = (error: unknown) =>
    setResult({ ok: false, text: errorMessageText(error) })
  const saveForm = (saved: ProfileForm) => desktopClient.models.save(profileInputFromForm(saved))

  const add = useMutation({
    mutationFn: () => saveForm(NEW_PROFILE),
    onSuccess(profile) {
      setEditing(editingOf(profile))
      refreshProfiles()
    },
    onError: showFailure,
  })

  const save = useMutation({
    mutationFn: () => saveForm(form),
    // What onMutate returns reaches onSuccess as its third argument, which preserves the starting
    // id even if the selection changes during the request.
    onMutate: () => selectedId,
    onSuccess(profile, _, savedFrom) {
      setNotice({ kind: 'success', message: '图片模型配置已保存。' })
      showSaved(profile, savedFrom)
    },
    onError: showFailure,
  })

  const enable = useMutation({
    // The flag is passed explicitly and does not wait for the form state that onMutate changes.
    // The other form values go along, so unsaved edits are stored too.
    mutationFn: (enabled: boolean) => saveForm({ ...form, enabled }),
    onMutate(enabled) {
      changeForm({ enabled })
      return selectedId
    },
    onSuccess: (profile, _, savedFrom) => showSaved(profile, savedFrom),
    onError(error, enabled, savedFrom) {
      // Undoes the early switch of onMutate, but only while the same profile is selected.
      changeForm({ enabled: !enabled }, savedFrom)
      showFailure(error)
    },
  })

  const test = useMutation({
    mutationFn: () => desktopClient.models.test(profileInputFromForm(form)),
    onSuccess: ({ ok, latencyMs, status }) =>
      setResult({ ok, text: ok ? `连接成功，${latencyMs}ms。` : `连接失败，HTTP ${status}。` }),
    onError: showTestFailure,
  })

  const fetchIds = useMutation({
    mutationFn: () => desktopClient.models.fetchIds(profileInputFromForm(form)),
    onMutate: () => selectedId,
    onSuccess({ models }, _, askedFor) {
      setEditing((now) => (now.selectedId === askedFor ? { ...now, modelIds: models } : now))
      // A successful request with an empty list still counts as not ok, so 0 models give the
      // failure text.
      const count = models.length
      setResult({
        ok: count > 0,
        text: count > 0 ? `获取到 ${count} 个模型。` : '没有获取到可用模型 ID。',
      })
    },
    onError(error) {
      setEditing((now) => ({ ...now, modelIds: [] }))
      showTestFailure(error)
    },
  })

  const remove = useMutation({
    mutationFn: (profileId: string) => desktopClient.models.delete(profileId),
    onSuccess(list, profileId) {
      // Puts the returned list in the cache first, so the deleted profile is gone before the
      // refetch ends.
      queries.setQueryData(imageModelProfilesQuery.queryKey, list)
      setEditing({ ...NOTHING_SELECTED, selectedId: FIRST_PROFILE_ID, builtFor: profileId })
      refreshProfiles()
    },
    onError: showFailure,
  })

  return {
    profiles,
    selected,
    editing,
    changeForm,
    // Changes the id alone; the check during render then fills the form. Choosing the current
    // profile again therefore keeps its edits.
    select: (id: string) => setEditing((now) => ({ ...now, selectedId: id })),
    toggleKey: () => setEditing((now) => ({ ...now, keyShown: !now.keyShown })),
    result,
    notice,
    closeNotice: () => setNotice(null),
    add,
    save,
    enable,
    test,
    fetchIds,
    remove,
  }
}

function editingOf(profile: ImageModelProfile): Editing {
  const { id } = profile
  const form = imageModelProfileForm(profile)
  return { selectedId: id, builtFor: id, form, modelIds: [], keyShown: false }
}
