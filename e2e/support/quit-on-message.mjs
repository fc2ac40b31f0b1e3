// Preloaded into the host on Windows, where one process cannot send another a catchable signal.
process.on('message', () => process.emit('SIGTERM'))
process.channel?.unref()
