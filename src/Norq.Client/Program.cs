using Engine;

Log.Info("Client", "started");
