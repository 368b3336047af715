import { expect, onTestFinished, test } from 'vitest'
import { serve } from '../../testing/servers/serve'
import { startVelmoService } from '../../testing/velmoService/velmoService'
import { isOtherServer } from './localService'

test("another server on a developer's computer is not taken for the service", async () => {
  const service = await startVelmoService()
  onTestFinished(service.end)
  expect(await isOtherServer(service.address)).toBe(false)
  // Many answer each address with the same page.
  const address = await serve((_, response) => response.end('<title>My shop</title>'))
  expect(await isOtherServer(address)).toBe(true)
  expect(await isOtherServer('http://127.0.0.1:1')).toBe(false)
})
