// Windows starts only programs, so the stand-in game is one there: it hands its arguments to
// Node as they are, and ends as the game does.
using System;
using System.Diagnostics;

static class StandInGame {
  static int Main() {
    string line = Environment.CommandLine;
    int end = line.StartsWith("\"") ? line.IndexOf('"', 1) + 1 : (line + " ").IndexOf(' ');
    string game = AppDomain.CurrentDomain.BaseDirectory + "stand-in-game.js";
    var start = new ProcessStartInfo(@"{node}", "\"" + game + "\"" + line.Substring(end));
    start.UseShellExecute = false;
    start.CreateNoWindow = true;
    using (var running = Process.Start(start)) {
      running.WaitForExit();
      return running.ExitCode;
    }
  }
}
