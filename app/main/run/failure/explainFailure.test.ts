import { expect, test, vi } from 'vitest'
import type { NonSecretSettings } from '../../../shared/records/settings'
import { NO_LOCAL_SERVICE } from '../../account/localService'
import { transportError } from '../../modelAccess/modelErrors'
import { LOCAL_SITE } from '../../state/settings/settings'
import { createExplainFailure } from './explainFailure'

type Row = Pick<NonSecretSettings, 'provider' | 'velmoBaseUrl'> & { advice?: string }

test.each<Row>([
  { provider: 'velmolink', velmoBaseUrl: LOCAL_SITE, advice: NO_LOCAL_SERVICE },
  { provider: 'velmolink', velmoBaseUrl: 'https://velmolink.example' },
  { provider: 'openai', velmoBaseUrl: LOCAL_SITE },
])('without an answer of $provider at $velmoBaseUrl, the advice is $advice', async (row) => {
  const { advice, ...settingsState } = row
  const explain = createExplainFailure({
    account: { handleApiAuthFailure: vi.fn(), refreshAccount: vi.fn() },
    diagnostics: { offer: vi.fn() },
    debug: vi.fn(),
  })
  const error = transportError('VelmoLink')
  const told = await explain(error, { settingsState, account: null, scheduled: false })
  expect(told).toEqual({ error: error.message, ...(advice && { advice }) })
})
