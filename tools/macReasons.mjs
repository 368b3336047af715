const FILES = 'VelmoLink sends files that you have asked it to send.'

/** What macOS tells its user when it asks for a permission. Without the first text it refuses without asking. */
export const MAC_REASONS = {
  NSAppleEventsUsageDescription:
    'VelmoLink brings the windows forward in which it carries out your goals.',
  NSDesktopFolderUsageDescription: FILES,
  NSDocumentsFolderUsageDescription: FILES,
  NSDownloadsFolderUsageDescription: FILES,
  NSLocalNetworkUsageDescription: 'VelmoLink uses the connections that you have added.',
}
