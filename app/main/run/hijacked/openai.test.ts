import { testAttacks } from '../../../testing/runs/testAttacks'

testAttacks({ provider: 'openai' })
