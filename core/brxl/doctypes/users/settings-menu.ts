/** The app's settings menu. */
import type { DoctypeArgs, QueryFn } from 'core/lib/vyx-doctypes'
import { vyxUtility } from 'core/utils/vyx-utility'
import { readSettings } from '../../components/settings'
import { isAdmin } from '../system-doctype'

export interface SettingsEntry {
  name: string
  displayName: string
  /** A header opens nothing. */
  displayStyle: 'sectionHeader' | 'listItem'
  /** Screen under "partials/". */
  settingPath: string
  /** Page options of the screen. */
  options?: Record<string, unknown>
  check: boolean
}

const header = (name: string, displayName: string, check = true): SettingsEntry => ({
  name,
  displayName,
  displayStyle: 'sectionHeader',
  settingPath: '',
  check,
})

const item = (name: string, displayName: string, settingPath: string, check = true, options?: Record<string, unknown>): SettingsEntry => ({
  name,
  displayName,
  displayStyle: 'listItem',
  settingPath,
  ...(options && { options }),
  check,
})

/** The operator of the system can try its controls in his own business. */
export const settingsMenu =
  (homeBusinessId?: number): QueryFn<SettingsEntry[]> =>
  (args) =>
  () => {
    const admin = isAdmin(args)
    const isHome = Boolean(homeBusinessId) && args.businessId === homeBusinessId
    return [
      header('testSection', 'Test', isHome),
      item('testPropertySheet', 'Test Recursive Property Sheet', 'props-recursive.html', isHome),
      item('testExpressionEditor', 'Test Expression Editor', 'exprtest.html', isHome),
      header('mySettingsSection', 'My Settings'),
      item('changePassword', 'Change Password', 'my-change-password.html'),
      item('myProfile', 'My Profile', 'my-profile.html', true, { animation: 'none' }),
      header('businessSection', 'Business Settings', admin),
      item('businessProfile', 'Business Profile', 'tracking-details.html', admin, {
        animation: 'none',
        txnId: 'editBusinessProfile',
        doctypeId: 'partners',
        row: profileAsPartner(args),
      }),
      item('businessPartnership', 'Business Partnership', 'addressbook-details.html', admin, {
        txnId: 'applyPartnership',
        doctypeId: 'addressbook',
        label: 'Business Partnership',
        row: {},
        animation: 'none',
      }),
      header('advancedSection', 'Advanced Settings', admin),
      item('moduleSettings', 'Module Settings', 'module-settings.html', admin, { animation: 'none' }),
      item('appSettingsList', 'Folder Settings', 'app-settings-list.html', admin),
      item('datasources', 'Data sources', 'datasources-list.html', admin, { label: 'Data sources', settingType: 'datasource' }),
      item('sequences', 'Sequences', 'sequences-list.html', admin, { label: 'Sequences', settingType: 'sequence' }),
      header('appSection', ''),
      item('appHelp', 'Help', 'kestro-help.html'),
    ].filter(({ check }) => check)
  }

/** The details screen edits the business profile as the custom fields of a partner, hence the copy. */
function profileAsPartner(args: DoctypeArgs) {
  const profile = readSettings<Record<string, unknown>>(args, 'resources', 'profile').profile ?? {}
  return { name: profile.name, attributes: { customFields: vyxUtility.clone(profile) } }
}
